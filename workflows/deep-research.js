export const meta = {
  name: 'deep-research',
  description:
    "Investigate a question across many sources: search it from several angles, read and cross-check the sources, vote on each claim, and write a cited report — claims that don't survive cross-checking are left out",
  whenToUse:
    'A question that needs many sources read and checked against each other. Pass args: { question: "…" }. Needs web search.',
  phases: [
    { title: 'Plan', detail: 'split the question into angles' },
    { title: 'Search', detail: 'one agent per angle: search, read, extract claims with their sources' },
    { title: 'Verify', detail: 'independent agents check each claim against its source and others' },
    { title: 'Report', detail: 'a cited report from what survived' },
  ],
}

const text = { type: 'string' }
const record = (required, optional) => ({
  type: 'object',
  properties: { ...required, ...optional },
  required: Object.keys(required),
})
const list = (items, bounds) => ({ type: 'array', items, ...bounds })

const anglesSchema = record({
  angles: list(record({ title: text, queries: list(text, { minItems: 1, maxItems: 4 }) }), { minItems: 2, maxItems: 7 }),
})
const claimsSchema = record(
  { claims: list(record({ claim: text, url: text, title: text, quote: text }, { date: text }), { maxItems: 12 }) },
  { notes: text },
)
const votesSchema = record({
  votes: list(
    record(
      { id: { type: 'integer' }, verdict: { type: 'string', enum: ['supported', 'refuted', 'unverifiable'] } },
      { why: text, extra: text },
    ),
  ),
})

/** Each checker of a claim looks for another way in which it could be wrong. */
const lenses = [
  'look for a second, independent source that confirms or contradicts it',
  'check its numbers, dates and names exactly',
  'look for credible sources that contradict it',
]

const question = String((typeof args === 'string' ? args : args?.question || args?.q || args?.topic) ?? '').trim()
if (!question) throw new Error('deep-research needs a question: args { question: "…" }')

phase('Plan')
const angles = await planAngles()
log(`${angles.length} angles: ${angles.map(angle => angle.title).join(' · ')}`)

phase('Search')
const findings = await parallel(angles.map((angle, i) => () => search(angle, i + 1)))
const claims = numberClaims(findings)
log(`${claims.length} claims from ${findings.filter(Boolean).length} of ${angles.length} angles`)
if (claims.length === 0) return `I couldn't find sources to answer this: ${question}`

phase('Verify')
const batches = Array.from({ length: Math.ceil(claims.length / 6) }, (_, i) => claims.slice(i * 6, i * 6 + 6))
await parallel(batches.flatMap((batch, i) => lenses.map((lens, k) => () => check(batch, lens, `${i + 1}.${k + 1}`))))
const [kept, unverified, dropped] = ['kept', 'unverified', 'dropped'].map(fate =>
  claims.filter(claim => fateOf(claim) === fate),
)
log(`${kept.length} claims verified, ${unverified.length} unverified, ${dropped.length} didn't survive`)

phase('Report')
const report = await writeReport()
return report || ['Verified claims:', ...kept.map(({ claim, title, url }) => `- ${claim} (${title}: ${url})`)].join('\n')

async function planAngles() {
  const plan = await agent(
    `The question: ${question}

Split it into 3–6 distinct angles that together answer it — such as background and definitions, the current state and latest developments, numbers and evidence, competing views or criticism, practical implications. For each angle give 1–3 web search queries, in the language that most sources on it are written in (English for most technical and scientific topics, plus one in the question's language when local sources matter). Don't search yet: only plan.`,
    { label: 'Plan the angles', schema: anglesSchema },
  )
  return plan?.angles ?? [{ title: question, queries: [question] }]
}

function search({ title, queries }, number) {
  return agent(
    `The question: ${question}
Your angle: ${title}

Search the web, starting with these queries and refining them as you learn: ${queries.join(' | ')}
Then open and read the most relevant pages — at least three different sources, preferring primary ones (official pages, papers, documentation, reputable reporting) and recent ones. Extract the key factual claims that answer the question from this angle: each one sentence, with the page's URL and title, and the page's own words that support it, quoted exactly (at most 30 words, in the page's language). Up to 12 claims; leave out anything you only saw in search snippets.`,
    { label: `Angle ${number}: ${title}`, schema: claimsSchema },
  )
}

/** The same claim from the same page counts once, for the first angle that found it. */
function numberClaims(findings) {
  const claims = new Map()
  for (const [i, finding] of findings.entries()) {
    for (const found of finding?.claims ?? []) {
      const words = found.claim.toLowerCase().replace(/[\s\p{P}\p{S}]+/gu, ' ')
      const key = `${found.url.split(/[#?]/)[0]}|${words.trim().slice(0, 80)}`
      if (!claims.has(key)) claims.set(key, { ...found, id: claims.size + 1, angle: angles[i].title, votes: new Map() })
    }
  }
  return [...claims.values()]
}

/** A checker has one vote on each of its own claims, however often it names one. */
async function check(batch, lens, number) {
  const listed = batch.map(({ id, claim, title, url, quote }) => `#${id}: ${claim}\n  source: ${title} — ${url}\n  quote: "${quote}"`)
  const answer = await agent(
    `Check these claims independently, and be skeptical: your job is to catch what isn't true or isn't supported.

${listed.join('\n\n')}

For each claim, open its source with fetch_url and check that the quote is there and really supports the claim (not taken out of context, not outdated). In addition, ${lens}.
Give each claim a verdict: supported; refuted (the source doesn't say it, or better sources contradict it); or unverifiable (it couldn't be checked: the page didn't load, a paywall, an error). unverifiable is not refuted. Put what else you found, with its source, in extra.`,
    { label: `Check ${number}`, schema: votesSchema },
  )
  for (const vote of answer?.votes ?? []) batch.find(({ id }) => id === vote.id)?.votes.set(lens, vote)
}

/** In the order of the checkers, not of their answers: a relaunch must ask for the same report. */
function votesOn(claim) {
  return lenses.flatMap(lens => claim.votes.get(lens) ?? [])
}

function fateOf(claim) {
  const votes = votesOn(claim)
  const count = verdict => votes.filter(vote => vote.verdict === verdict).length
  if (count('supported') >= 2) return 'kept'
  if (count('refuted') >= 2) return 'dropped'
  if (count('unverifiable') >= 2 || votes.length < 2) return 'unverified'
  return count('supported') > count('refuted') ? 'kept' : 'dropped'
}

function writeReport() {
  const verified = kept.map(found => {
    const { id, angle, claim, title, url, quote } = found
    const notes = votesOn(found).flatMap(vote => vote.extra || [])
    const also = notes.length > 0 ? ` (also: ${notes.slice(0, 2).join('; ')})` : ''
    return `#${id} [${angle}] ${claim} — ${title} (${url}): "${quote}"${also}`
  })
  const unchecked = [
    'These could not be checked (rate limits or errors). Mention them only in a short section named "Unverified", as unverified:',
    ...unverified.map(({ id, claim, title, url }) => `#${id} ${claim} — ${title} (${url})`),
  ]
  const task = [
    `Write a report that answers this question: ${question}`,
    `These claims were checked against their sources:\n${verified.join('\n') || '(none)'}`,
    ...(unverified.length > 0 ? [unchecked.join('\n')] : []),
    `Structure: a direct answer first (2–4 sentences), then the findings by theme, then what remains uncertain or contested, then a numbered list of the sources (title — URL) headed "Sources". Cite claims as [1], [2]…, matching that list. Don't add facts that aren't above. Write in the language of the question.`,
  ]
  return agent(task.join('\n\n'), { label: 'Write the report' })
}
