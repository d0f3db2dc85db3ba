/*
 * Builds two recorded conversations about a filtering topic, one of searches and page reads and
 * one a finished research, and answers lookups of the quotes cited in them. Tool parts are put
 * together from partial metadata laid over defaults, and the two chats string those parts into
 * messages. All of it names pages by their position in one shared address list, which the quote
 * lookup consults too, so the order of that list holds the pieces together. Wordings are given in
 * Chinese and English, and the say function passed in supplies the one used.
 */
import type { PassageMatch } from '../../shared/channels/web'
import type { Conversation, ToolPart } from '../../shared/chat/conversation'
import type { FetchMeta, SearchHit, SearchMeta } from '../../shared/workspace'
import { answer, chat, type Say, sent, text, tool } from './record'

/**
 * Order matters: reads pick an address by index, the research chat takes the first, second and
 * fourth, and the passage lookup knows the first two. An address inserted at the front would
 * change which quotes are found.
 */
const addresses = [
  'https://example.edu/joseph-form',
  'https://www.nist.example/optimal-filtering',
  'https://openaccess.example.org/papers/2025/covariance-update.pdf',
  'https://blog.example.com/kalman',
  'https://zh.wiki.example/卡尔曼滤波',
  'https://docs.example.dev/filters/square-root',
  'https://forum.example.net/t/8841',
]

function hits(say: Say, count: number): SearchHit[] {
  const titles = [
    say('Joseph 形式的数值稳定性', 'On the numerical stability of the Joseph form'),
    say('最优滤波讲义：协方差的更新', 'Optimal filtering: the covariance update'),
    say('一万步之后：三种写法的误差', 'After ten thousand steps: three forms compared'),
  ]
  const snippet = say(
    '当增益有舍入误差时，标准形式会失去对称性，而 Joseph 形式在任何增益下都保持对称和半正定，代价是每步多两次矩阵乘法。',
    'With a rounded gain the standard form loses its symmetry. The Joseph form stays symmetric for every gain, at the cost of two more products.',
  )
  // Titles and addresses wrap around separately. With a count of 8, the hit at index 7 takes title
  // 1 and address 0, so the first address comes twice under different titles. Indexes 3 and 7 get
  // an empty snippet.
  return Array.from({ length: count }, (_, i) => ({
    title: titles[i % titles.length] ?? '',
    url: addresses[i % addresses.length] ?? '',
    snippet: i % 4 === 3 ? '' : snippet,
  }))
}

function search(meta: Partial<SearchMeta>, more: Partial<ToolPart> = {}): ToolPart {
  // The query is read back from the merged metadata, so the tool's input and its result agree even
  // when a caller passes another query.
  const full: SearchMeta = { kind: 'search', query: 'Joseph form covariance update', results: [], ...meta }
  return tool('web_search', { query: full.query }, { meta: full, ...more })
}

/**
 * A meta inside more replaces the one built here as a whole; nothing is merged. That is why the
 * failed read in webChat has to repeat its kind and url.
 */
function read(place: number, meta: Partial<FetchMeta>, more: Partial<ToolPart> = {}): ToolPart {
  const url = addresses[place] ?? ''
  return tool('fetch_url', { url }, { meta: { kind: 'fetch', url, ...meta }, ...more })
}

/** Searches and pages, found, read in parts, read by a local model, failed and still on their way. */
export function webChat(say: Say): Conversation {
  const title = say('Joseph 形式的数值稳定性', 'On the numerical stability of the Joseph form')
  // The 54,300 characters read match the length given to the page that carries this digest, which
  // boils them down to 2,100.
  const notes = { model: 'qwen3:4b', read: 54_300, chars: 2100 }
  // The first answer holds the settled outcomes: a part of a page (12,000 to 24,000 of 54,300), a
  // PDF read up to page 20 of 85, an error, a fallback engine, a digest. The second is kept
  // streaming without a finish time, since its last two parts are still running, and the search
  // among them has no metadata yet.
  return chat('web', say('搜索和阅读', 'Searching and reading'), [
    sent(say('查一下文献', 'Look at the papers')),
    answer([
      search({ results: hits(say, 8) }),
      read(0, { title, chars: 54_300, from: 12_000, to: 24_000 }),
      read(2, { title, chars: 240_000, pdf: 85, from: 0, to: 60_000, pages: [1, 20] }),
      read(3, {}, { status: 'error', meta: { kind: 'fetch', url: addresses[3], error: '404' } }),
      search({
        results: hits(say, 2),
        filters: { recency: 'year', sites: ['example.edu', 'nist.example', 'a.b'], region: 'CN' },
        via: { engine: 'bing', from: 'tavily', why: say('额度用完了', 'quota used up') },
      }),
      read(0, { title, chars: 54_300, digest: notes }),
      search({ results: hits(say, 1), server: true }),
      read(5, { title, chars: 8300 }),
      search({ error: say('搜索服务没有回应', 'The search service did not answer') }, { status: 'error' }),
      search({}),
    ]),
    sent(say('再查查', 'Look again')),
    answer(
      [
        text(say('再找几篇。', 'A few more.')),
        read(1, { title, chars: 9000 }),
        read(4, { digest: { model: 'qwen3:4b', reading: true } }, { status: 'running' }),
        search({}, { status: 'running', meta: undefined }),
      ],
      { status: 'streaming', finishedAt: undefined },
    ),
  ])
}

/** A finished research whose quotes can be looked up: found, not found, only known from the search. */
export function researchChat(say: Say): Conversation {
  // The empty place skips the third address, the PDF.
  const [page, manual, , post] = addresses
  // The quote after each numbered link decides what a lookup gives: "loses its symmetry" stands in
  // the recorded passage, "six orders of magnitude" does not, and the address of the third is
  // unknown to recordedPassage, which returns null. Changing a quote here can change which case it
  // shows.
  const claims = say(
    `标准形式在增益 $K$ 有舍入误差时会失去对称性[1](${page} "loses its symmetry")。一万步之后误差相差六个数量级[2](${manual} "six orders of magnitude")，也有人说差别可以忽略[[3]](${post} "you can ignore it")。更多见[这篇文章](${post})。`,
    `With a rounded gain $K$ the standard form loses its symmetry[1](${page} "loses its symmetry"). After ten thousand steps the errors differ by six orders of magnitude[2](${manual} "six orders of magnitude"), though some call that negligible[[3]](${post} "you can ignore it"). More in [this post](${post}).`,
  )
  return chat('research', say('深度研究', 'A deep research'), [
    sent(say('研究一下', 'Look into it')),
    answer(
      [
        search({ results: hits(say, 7) }),
        read(0, { title: hits(say, 1)[0]?.title, chars: 54_300 }),
        read(1, { chars: 9000 }),
        text(claims),
      ],
      { research: true },
    ),
  ])
}

/** What a page says, as far as it was read. */
export function recordedPassage(url: string, quote: string): PassageMatch | null {
  const passage =
    'The covariance update is often written in its short form. With a rounded gain, however, that form loses its symmetry after a few thousand steps, and with it the filter may lose its way. The Joseph form costs two more matrix products and stays symmetric for every gain.'
  const at = passage.indexOf(quote)
  // The address is judged before the quote: a foreign address gives null even if the words occur,
  // while a known one without the words gives a result with found set to false.
  if (!addresses.slice(0, 2).includes(url)) return null
  if (at < 0) return { url, title: 'Optimal filtering', found: false, passage: '' }
  // The mark is a start and an exclusive end within the passage. For "loses its symmetry" it is 98
  // and 116, 18 characters apart. The search is exact, so other capitals or spacing count as not
  // found.
  return {
    url,
    title: 'On the numerical stability of the Joseph form',
    pdf: 12,
    page: 4,
    found: true,
    passage,
    mark: [at, at + quote.length],
  }
}
