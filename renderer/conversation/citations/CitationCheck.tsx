import { memo, useEffect } from 'react'
import { normalizePageUrl } from '../../../shared/basics/addresses'
import { translate } from '../../../shared/texts/translate'
import { normalizeMathDelimiters } from '../../content/markdown/math'
import { citationNumber, markdownBlocks, markdownRenderer } from '../../content/markdown/renderer'
import { useLoaded } from '../../content/use-loaded'
import { CheckIcon, WarningIcon } from '../../kit/icons'
import { lookupPassage } from './passages'
import { sourcesOfChat } from './sources'
import './CitationCheck.css'

/** A source cited with the words that are said to stand there. */
interface QuotedLink {
  url: string
  quote: string
}

interface CheckResult {
  /** Quotes of pages that were read. */
  answered: number
  missing: QuotedLink[]
  /** Quotes of pages that only the search has seen. */
  fromSearch: number
  /** Quotes of pages that this chat has neither found nor read: their addresses may be invented. */
  unchecked: number
}

/** Looks up every quote of a finished research in the pages that were read, and marks those that are not there. */
export const CitationCheck = memo(function CitationCheck({ msgId, text }: { msgId: string; text: string }) {
  const checked = useLoaded(async () => ({ text, result: await checkQuotes(quotedLinks(text)) }), text).value
  const result = checked?.text === text ? checked.result : undefined
  useEffect(() => (result ? markMissing(msgId, result.missing) : undefined), [msgId, result])

  if (!result || result.answered === 0) return null
  const { answered, missing, fromSearch, unchecked } = result
  return (
    <p className="cite-check">
      {missing.length > 0 ? <WarningIcon className="warning" /> : <CheckIcon />}
      <span>
        {missing.length > 0
          ? translate('引用核对：{0} 处引文里有 {1} 处在读过的原文里没有找到（已标出）', answered, missing.length)
          : translate('引用核对：{0} 处引文都在读过的原文里找到了', answered)}
        {fromSearch > 0 && translate('，另有 {0} 处引自搜索结果', fromSearch)}
        {unchecked > 0 && translate('，另有 {0} 处没能核对', unchecked)}
      </span>
    </p>
  )
})

/** [1](https://example.org "the quote"). Read as the badges are, so that an escape means the same to both. */
function quotedLinks(text: string): QuotedLink[] {
  const links: QuotedLink[] = []
  markdownRenderer.walkTokens(markdownBlocks(normalizeMathDelimiters(text)).tokens, token => {
    if (token.type !== 'link' || !/^https?:/i.test(token.href) || !token.title?.trim()) return
    if (citationNumber(token.text)) links.push({ url: token.href, quote: token.title })
  })
  return links
}

async function checkQuotes(links: QuotedLink[]): Promise<CheckResult> {
  const matches = await Promise.all(links.map(({ url, quote }) => lookupPassage(url, '', quote)))
  const unread = links.filter((_, i) => !matches[i])
  const known = sourcesOfChat()
  const fromSearch = unread.filter(({ url }) => known.has(normalizePageUrl(url))).length
  return {
    answered: links.length - unread.length,
    missing: links.filter((_, i) => matches[i]?.found === false),
    fromSearch,
    unchecked: unread.length - fromSearch,
  }
}

/** Keeps the marks on the badges of an answer, also when its text is drawn anew. Gives the function that ends that. */
function markMissing(msgId: string, missing: QuotedLink[]): (() => void) | undefined {
  const body = document.querySelector(`.msg-assistant[data-msg="${CSS.escape(msgId)}"] .msg-body`)
  const mark = () => {
    for (const badge of body?.querySelectorAll<HTMLElement>('.md a.cite') ?? []) {
      const { quote } = badge.dataset
      badge.classList.toggle(
        'miss',
        missing.some(link => link.url === badge.getAttribute('href') && link.quote === quote),
      )
    }
  }
  mark()
  if (!body || missing.length === 0) return undefined
  const changes = new MutationObserver(mark)
  changes.observe(body, { childList: true, subtree: true })
  return () => changes.disconnect()
}
