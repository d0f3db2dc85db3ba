/*
 * Builds the declarations of `web_search` and `fetch_url` that a model gets to see. The options
 * decide both the wording and the arguments: what the text promises, such as `raw` or reading in
 * parts, is declared under the same flag, so the two must change together. The limits on results
 * are exported, so that other code can keep to the numbers that the model is told.
 */
import type { FunctionTool } from '../../shared/tools/tool'
import { functionTool, toolArgument } from '../../shared/tools/tool-declaration'

const { text, flag, choice, list } = toolArgument

interface WebToolOptions {
  /** A model on this computer reads pages first. */
  notes: boolean
  /** More results, and long pages in parts. */
  full: boolean
  /** Results that the user wants per search. */
  results: number
  /** `more_tools` has the browser. */
  browser: boolean
}

/** The most results that one search may ask for. */
export const mostResults = (full: boolean) => (full ? 20 : 10)
/**
 * In full mode ten is the least: a wish for 6 gives 10, one for 15 stays 15. Otherwise the wish is
 * taken as it is.
 */
export const usualResults = (full: boolean, wanted: number) => (full ? Math.max(10, wanted) : wanted)

export function webToolDefs(options: WebToolOptions): FunctionTool[] {
  return [searchDef(options), fetchDef(options)]
}

function searchDef({ full, results }: WebToolOptions): FunctionTool {
  // Both numbers go into the description of `count`, and `most` into its `maximum` too. With
  // `full` and a wish for 6 the model reads: default 10, at most 20.
  const [most, usual] = [mostResults(full), usualResults(full, results)]
  return functionTool(
    'web_search',
    'Search the web for up-to-date information. Use it for recent events, for facts you are not sure about, or whenever the user asks you to look something up. Returns titles, URLs and snippets. You can make several searches at once: several calls in one step.',
    {
      query: text('A concise search query.'),
      count: {
        type: 'integer',
        minimum: 1,
        maximum: most,
        description: `How many results (default ${usual}, at most ${most}).`,
      },
      recency: choice(
        ['day', 'week', 'month', 'year'],
        'Only results from the past day, week, month or year: for news and anything that changes.',
      ),
      sites: list(text(), 'Only results from these sites, given as domains, e.g. ["wikipedia.org"].'),
      region: text(
        'Results for this country or region, as two letters (US, GB, CN, JP, DE…), e.g. US for English-language sources.',
      ),
    },
    ['query'],
  )
}

const plainReading =
  'Open a web page (or a PDF) and return its readable text: to read a search result in detail, or a URL the user gave.'
const readingWithNotes =
  'Open a web page or a PDF. A model on the user\'s computer reads it first and returns notes on what bears on your task (facts, figures, quotes), which keeps your context small. Say in "focus" what you are looking for on the page. Set "raw": true for the page\'s own text, when you need exact wording, code, a table, or something the notes missed.'
/** Otherwise it guesses them from a link's words. */
const withoutAddresses = (browser: boolean) =>
  ` Links come without their addresses${browser ? ': the browser (in more_tools) shows them' : ''}.`
/**
 * The leading space matters, since this is appended straight to the sentence before it.
 */
const readingInParts = ' A long page comes in parts: the end of each part says the offset to read on from.'

/**
 * With `notes` false, the spread of `false` adds no keys, so `focus` and `raw` are absent;
 * `offset` goes with `full` in the same way. Only `url` is required, whatever the options.
 */
function fetchDef({ notes, full, browser }: WebToolOptions): FunctionTool {
  return functionTool(
    'fetch_url',
    (notes ? readingWithNotes : plainReading) + withoutAddresses(browser) + (full ? readingInParts : ''),
    {
      url: text('Absolute http(s) URL.'),
      ...(notes && {
        focus: text('What you want from this page: the question it should answer, or the facts you need.'),
        raw: flag("Return the page's own text instead of notes."),
      }),
      ...(full && {
        offset: {
          type: 'integer',
          minimum: 0,
          description:
            'Where to read on from in a long page (characters), as given at the end of the part you just read.',
        },
      }),
    },
    ['url'],
  )
}
