/** What the recogniser prints: a line of JSON for each file, on either stream, among much talk of its own. */
import { anyOf } from '../../../shared/basics/any-of'
import { asText, isRecord, jsonIn } from '../../../shared/basics/values'

const routine = anyOf(
  /^(OfflineRecognizerConfig|Creating recognizer|recognizer created|Started|Done)|parse-options/,
  /Errors in config|check your config/, // these follow the line that tells what is wrong
)

/** In the order of the files. */
export function textsIn(output: string): string[] {
  return linesIn(output)
    .filter(line => line.startsWith('{') && line.includes('"text"'))
    .map(line => textOf(line).trim())
}

/** The recogniser's last words before it failed. */
export function diagnosisIn(errors: string): string {
  return linesIn(errors)
    .filter(line => line && !routine.test(line))
    .slice(-2)
    .join(' ')
}

function linesIn(output: string): string[] {
  return output.split('\n').map(line => line.trim())
}

/** The recogniser does not escape all that JSON wants escaped. */
function textOf(line: string): string {
  const result = jsonIn(line)
  if (isRecord(result)) return asText(result.text)
  return /"text"\s*:\s*"((?:[^"\\]|\\.)*)"/.exec(line)?.[1]?.replaceAll('\\"', '"') ?? ''
}
