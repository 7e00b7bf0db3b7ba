// A message as it travels: header lines and an encoded body, all in seven bits.
#pragma once
#include "outside/mail/Mail.h"

std::string MailText(const MailMessage& message);
bool IsMailAddress(const std::string& address); // it can stand in a command and a header line without changing them
