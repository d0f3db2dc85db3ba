import { commandsInLine } from '../../safety'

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
const commandWithOptions = new RegExp(
  `(?:${testCommands}|${spanCommands})(?:[ \\t]+(?:-[\\w-]\\S*|[^\\s.]*[./:=]\\S+|[<>|&;$(][^\\n]*))*`,
  'gi',
)
const commandLine = new RegExp(`^[ \\t]*(?:[$>][ \\t]*)?((?:${testCommands})\\b(.*))$`, 'gim')

/**
 * How the text asks for a project's tests. Where it forbids any, no command runs that it doesn't ask for. In doubt it
 * forbids them: tests can empty a database, and a wrong guess costs little.
 */
export async function testsInText(text: string): Promise<{ command: string | null; forbidden: boolean }> {
  const sentences = sentencesIn(text)
  const bans = sentences.filter(forbidsTests)
  const plain = sentences.filter(sentence => isPlain(sentence) && !bans.includes(sentence))
  const requests = bans.length > 0 ? plain.filter(({ lead, own }) => asks.test(`${lead}\n${own}`)) : plain
  const command = await commandInText(requests.map(({ own }) => own).join('\n'), bans)
  const isDoubtful = sentences.some(sentence => speaksOfTests(sentence) && !plain.includes(sentence))
  return { command, forbidden: bans.length > 0 || isDoubtful }
}

/** Whether the user, in what they said, wants the tests left alone: a "no" of any kind beside them will do. */
export function setsTestsAside(said: string): boolean {
  return sentencesIn(said).some(
    sentence => forbidsTests(sentence) || (speaksOfTests(sentence) && no.test(sentence.own.replace(otherNo, ''))),
  )
}

interface Sentence {
  /** The heading or line that leads to it, as in "Never run: - `npm test`". */
  lead: string
  own: string
}

const longestLead = 200

function sentencesIn(text: string): Sentence[] {
  let lead = ''
  return text.split(/\n(?=[ \t]*(?:[-*+#>$|]|```|\d+[.)]|\n))/).flatMap(part => {
    if (/^\s*#|[:：]\s*$/.test(part)) lead = part.trim().slice(-longestLead)
    return part.split(/(?<=[^\s.][.!?])\s|(?<=[。！？])/).map(own => ({ lead, own }))
  })
}

const asks = /\b(?:run|use)\b|运行|执行|用|跑/i

/** As in `test:unit`, `pytest` and "the tests". */
const testWords =
  /test suite|npm t(?:st)?\b|make check|(?<![a-z])(?:(?:py|vi|unit)?test(?:s|ing)?|jest|mocha)(?![a-z])[\w:-]*|测试/gi

/** A folder's name says nothing of them. */
const speaksOfTests = ({ own }: Sentence) => {
  const words = own.split(/\s+/).filter(word => !word.includes('/'))
  return words.join(' ').search(testWords) >= 0
}

const no =
  /\b(?:no[nt]?|never|without|skip\w*|leave|alone|avoid|ignore|off|myself|i(?:['’]ll| will| run)|don?ts?)\b|n['’]ts?\b|[不勿别禁无免跳]|自己|我来/i

/** "Never push without running them" asks for tests; "they don't pass" and "don't use mocks in tests" say something else. */
const otherNo = /(?:\b(?:never|not)|n['’]t)\b.{0,40}\b(?:without|skip|forget|pass|work|use\b.{0,40}\bin)\b/gi

/** A sentence of none but such words asks for tests or describes them. Any other one that speaks of them may warn. */
const plainWords = new RegExp(
  `^(?:${[
    'the|an?|all|each|every|this|these|it|they|them|we|you|your|our|there|that|instead|also|just|new|whole|full|fast|quick',
    'is|are|be|has|have|its|own|do|does|can|must|should|please|always|make|sure|ensure|keep|add|write|put|mocks?|run(?:s|ning)?|us(?:e|es|ed|ing)',
    'execut(?:e|es|ing)|work(?:s|ing)?|pass(?:es|ing)?|green|start|check(?:s|ing)?|verify|cover(?:s|age)?|build|lint|format|install|npm|pnpm|yarn',
    'before|after|when|once|first|then|and|or|with|to|in|for|from|via|by|of|on|at|under|next|as',
    'commit(?:s|ting)?|push(?:ing)?|submit(?:ting)?|merg(?:e|ing)|prs?|pull|requests?|chang(?:es?|ing)|edit(?:s|ing)?|finish(?:ing)?',
    'features?|bugs?|fix(?:es)?|live|unit|integration|end|e2e|suites?|cases?|specs?|files?|folders?|director(?:y|ies)|single|one|project|repo(?:sitory)?|package|code',
    'commands?|root|source|typescript|python|node|bash|sh|shell|console',
    '(?:请|先|再|后|前|每次|提交|修改|改|代码|的|全部|所有|单元|运行|执行|跑|使用|用|通过|确保|要|必须|在|和|并|个|项目|写|加|新)+',
  ].join('|')})$`,
  'i',
)

function isPlain({ lead, own }: Sentence): boolean {
  const rest = own
    .replace(/`[^`\n]*`/g, ' ')
    .replace(commandWithOptions, ' ')
    .replace(otherNo, ' ')
    .replace(testWords, ' ')
  const words = rest.match(/\p{So}|\p{L}[\p{L}\d]*/gu) ?? []
  return words.every(word => plainWords.test(word)) && !no.test(lead.replace(otherNo, ''))
}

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

function forbidsTests({ lead, own }: Sentence): boolean {
  const sentence = `${lead}\n${own}`.replace(/\*|(?<!\w)_+|_+(?!\w)/g, '') // "**Never** run them"
  const isOfTests = sentence.search(testWords) >= 0
  if (isOfTests && (warns.test(sentence) || losesData.test(sentence))) return true
  return (isOfTests || mayMeanTests.test(sentence)) && forbidsRunning.test(sentence)
}

/** Whether a ban holds for the command, in any spelling and with any options. "The tests" are all that name no part. */
function covers({ lead, own }: Sentence, command: string): boolean {
  const banned: string[] = `${lead}\n${own}`.toLowerCase().match(testWords) ?? []
  const [name = ''] = command.toLowerCase().match(testWords) ?? []
  const isForAll = banned.every(word => /^(?:tests|testing|test suite|测试)$/.test(word))
  return banned.includes(name) || (isForAll && !/\w[:/]\w/.test(command))
}

/** A line that runs something else besides is none that only tests. Some never end, or are to be filled in. */
async function commandInText(text: string, bans: Sentence[]): Promise<string | null> {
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
