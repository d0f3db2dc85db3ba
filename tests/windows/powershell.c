/* Stands in for PowerShell: gives the text of its command to cmd.exe. Enough for tests of how programs are started, read
   and ended; not for any script. */
#include <windows.h>
#include <stdio.h>
#include <wchar.h>

/* The program puts this before every command. */
static const wchar_t head[] = L"[System.Text.Encoding]::UTF8; ";
/* And this after it. */
static const wchar_t end[] = L"\n$tavrinOk = ";

int wmain(int count, wchar_t **args) {
  static wchar_t line[33000];
  wchar_t *text = L"";
  for (int i = 1; i + 1 < count; i++)
    if (!_wcsicmp(args[i], L"-Command")) text = args[i + 1];
  for (wchar_t *next; (next = wcsstr(text, head));) text = next + wcslen(head);
  if (!*text) return 0;
  wchar_t *after = wcsstr(text, end);
  if (after) *after = 0;
  swprintf(line, sizeof line / sizeof *line, L"cmd.exe /s /c \"%ls\"", text);
  STARTUPINFOW start = {.cb = sizeof start, .dwFlags = STARTF_USESTDHANDLES};
  start.hStdInput = GetStdHandle(STD_INPUT_HANDLE);
  start.hStdOutput = GetStdHandle(STD_OUTPUT_HANDLE);
  start.hStdError = GetStdHandle(STD_ERROR_HANDLE);
  PROCESS_INFORMATION started;
  if (!CreateProcessW(0, line, 0, 0, TRUE, 0, 0, 0, &start, &started)) return 1;
  DWORD code = 1;
  WaitForSingleObject(started.hProcess, INFINITE);
  GetExitCodeProcess(started.hProcess, &code);
  return code;
}
