// Plain JavaScript, as the build may be what fails.

/** What to say where Windows refuses a file with native code. Null for every other failure. */
export function refusedFile(error) {
  if (process.platform !== 'win32') return null
  const causes = []
  for (let cause = error; cause; cause = cause.cause) causes.push(cause)
  const refused = causes.find(({ code }) => code === 'ERR_DLOPEN_FAILED')
  if (!refused) return null
  return [
    `Windows refuses to load a file that Tavrin needs: ${refused.message.trim()}`,
    'The likely reason is Smart App Control, which blocks files without a signature. It can be turned off in Windows Security, under "App & browser control".',
  ].join('\n')
}
