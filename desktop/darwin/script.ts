import { run } from '../system/run'

/**
 * Runs a function in the system's own JavaScript. Its argument travels beside it: nothing that comes from outside is
 * ever part of the script's text. Answers what it returns; throws when it fails or the user cancels.
 */
export async function runScript(body: string, values: object): Promise<string> {
  const { code, out, errors } = await run('osascript', [
    '-l',
    'JavaScript',
    '-e',
    scriptOf(body),
    JSON.stringify(values),
  ])
  if (code !== 0) throw new Error(errors.trim() || `osascript: ${code}`)
  return out.replace(/\n$/, '')
}

const scriptOf = (body: string): string => `function run(given) {
  const values = JSON.parse(given[0])
  const app = Application.currentApplication()
  app.includeStandardAdditions = true
  ${body}
}`
