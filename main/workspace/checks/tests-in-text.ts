import { commandsInLine } from '../safety/is-safe-command'

/** What runs programs with a Python project's own packages. */
export const pythonRunner = '(?:(?:uv|poetry|pipenv|pdm) run )?'

const testCommands = [
  '(?:npm|pnpm|yarn|bun) (?:run )?test',
  'npx (?:vitest|jest|mocha)',
  `${pythonRunner}(?:python3? -m )?pytest`,
  'python3? -m unittest(?: discover)?',
  '(?:go|cargo|dotnet) test',
  'make (?:test|check)',
].join('|')
/** Too common in running text to count on a line of its own. */
const spanCommands = '(?:mvn|gradle|(?:\\./)?gradlew) test'

const commandSpan = new RegExp(`\`((?:${testCommands}|${spanCommands})[^\`\\n]*)\``, 'gi')
const commandLine = new RegExp(`^[ \\t]*(?:[$>][ \\t]*)?((?:${testCommands})\\b(.*))$`, 'gim')

/**
 * How the text asks for a project's tests. Where it forbids any, no command runs that it doesn't ask for. In doubt it
 * forbids them: tests can empty a database, and a wrong guess costs little.
 */
export async function testsInText(text: string): Promise<{ command: string | null; forbidden: boolean }> {
  const sentences = sentencesIn(text)
  const bans = sentences.filter(forbidsTests)
  if (bans.length === 0) return { command: await commandInText(text, bans), forbidden: false }
  const requests = sentences.filter(sentence => asks.test(sentence) && !bans.includes(sentence))
  return { command: await commandInText(requests.join('\n'), bans), forbidden: true }
}

const longestLead = 200

/** Each after the heading or line that leads to it, as in "Never run: - `npm test`". */
function sentencesIn(text: string): string[] {
  let lead = ''
  return text.split(/\n(?=[ \t]*(?:[-*+#>$|]|```|\d+[.)]|\n))/).flatMap(part => {
    if (/^\s*#|[:：]\s*$/.test(part)) lead = part.trim().slice(-longestLead)
    return part.split(/(?<=[^\s.][.!?])\s|(?<=[。！？])/).map(sentence => `${lead}\n${sentence}`)
  })
}

const asks = /\b(?:run|use)\b|运行|执行|用|跑/i

/** As in `test:unit`, `pytest` and "the tests". */
const testWords =
  /test suite|npm t(?:st)?\b|make check|(?<![a-z])(?:(?:py|vi|unit)?test(?:s|ing)?|jest|mocha)(?![a-z])[\w:-]*|测试/gi

/** "Never run it" may mean them, too. */
const mayMeanTests = /\b(?:it|they|them|these|those|any\w*|commands|scripts|specs)\b|它|任何|命令/i

/** In this order; "never push without running them" asks for them. */
const forbidsRunning = new RegExp(
  [
    String.raw`(?:\b(?:never|not?|cannot|avoid|refrain|ask)\b|n['’]t\b|[不勿别禁])`,
    String.raw`(?:(?!\bwithout\b).){0,80}`,
    String.raw`(?:\b(?:run|execut|start|launch|trigger|invoke)|运行|执行|跑|${testCommands})`,
  ].join(''),
  'is',
)

const warns = new RegExp(
  [
    String.raw`\b(?:forbidden|prohibited|not (?:be|allowed)|no tests|off.limits|danger|production|only (?:run )?(?:in|on|by))`,
    String.raw`(?:${testCommands}).{0,9}\b(?:never|not)\b|危险|禁止|只能?在|先问`,
  ].join('|'),
  'i',
)

const losesData =
  /\b(?:wipe|empty|empties|delete|drop|erase|destroy|truncate|reset|clear)s?\b.{0,80}\b(?:data|db\b|files)|清空|删除/is

function forbidsTests(text: string): boolean {
  const sentence = text.replace(/\*|(?<!\w)_+|_+(?!\w)/g, '') // "**Never** run them"
  const isOfTests = sentence.search(testWords) >= 0
  if (isOfTests && (warns.test(sentence) || losesData.test(sentence))) return true
  return (isOfTests || mayMeanTests.test(sentence)) && forbidsRunning.test(sentence)
}

/** Whether a ban holds for the command, in any spelling and with any options. "The tests" are all that name no part. */
function covers(ban: string, command: string): boolean {
  const banned: string[] = ban.toLowerCase().match(testWords) ?? []
  const [name = ''] = command.toLowerCase().match(testWords) ?? []
  const isForAll = banned.every(word => /^(?:tests|testing|test suite|测试)$/.test(word))
  return banned.includes(name) || (isForAll && !/\w[:/]\w/.test(command))
}

/** A line that runs something else besides is none that only tests. Some never end, or are to be filled in. */
async function commandInText(text: string, bans: string[]): Promise<string | null> {
  const found = [commandSpan, commandLine].flatMap(pattern => [...text.matchAll(pattern)])
  for (const [, line = '', rest = ''] of found.slice(0, mostLooked)) {
    const command = withoutRemark(line)
    if (neverEnds.test(command) || hasPlaceholder.test(command) || isSentence.test(withoutRemark(rest))) continue
    if (bans.some(ban => covers(ban, command))) continue
    if ((await commandsInLine(command))?.length === 1) return command
  }
  return null
}

const withoutRemark = (line: string) => line.replace(/\s#.*/, '').trimEnd()

/** Tests again whenever a file changes. */
export const neverEnds = /(?<!no-)\bwatch(?:all)?\b(?!=false|[./])/i

/** As in `pytest path/to/test.py` and `npm test <file>`, which a shell would take for files to read and write. */
const hasPlaceholder = /\bpath\/to\b|<\w|…|\s\.{3}/

/** How "pytest is used for all tests", "pytest: all tests" and "npm test - runs all" go on. */
const isSentence = /^ [a-z']+ [a-z']+\b|^[.,]|:(?:\s|$)| (?:-|->|=>) |[^\0-\x7f]|[a-z]\.$/i

/** Instructions that name more have no plain one. */
const mostLooked = 20
