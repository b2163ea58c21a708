// An echo in time with the music, made by the effect processor.
#pragma once

void start_echo(void);
