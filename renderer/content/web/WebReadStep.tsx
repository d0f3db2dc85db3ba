/*
 * Draws a run of page fetches: a head with verb, sites and outcome, approval cards for the parts
 * that wait, and a deck with one card for each part. Whether the deck is open is the only state
 * kept here; the rest is worked out from the parts at each drawing. The parts are first turned
 * into cards, and the counts of pages, failures and sites are taken from those. The outcome is
 * asked for only when no part is running, and the first case that fits decides it.
 */
import { memo, type ReactNode, useState } from 'react'
import { siteOf } from '../../../shared/basics/addresses'
import { isQueued, type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { FetchMeta } from '../../../shared/workspace'
import { classNames } from '../../kit/class-names'
import { ReadIcon } from '../../kit/icons'
import { wasStopped } from '../../state'
import { ApprovalCard } from '../approvals/ApprovalCard'
import { ToolHead } from '../steps/ToolHead'
import { ToolStatusTag } from '../steps/ToolStatusTag'
import { parseToolArgs, textArg } from '../steps/tool-args'
import { LocalDigestBadge } from './LocalDigestBadge'
import { charactersRead, fetchDigest, readAmountLabel } from './read-texts'
import { ServerSideBadge } from './ServerSideBadge'
import { type SiteCard, SiteDeck } from './SiteDeck'
import { namesOf } from './search-texts'

/** Pages read one after the other, as one step. */
export const WebReadStep = memo(
  function WebReadStep({ parts }: { parts: ToolPart[] }) {
    const [open, setOpen] = useState(false)
    const cards = parts.map(pageCard)
    const running = parts.find(({ status }) => status === 'running')
    // One page may be read in several parts, so addresses count once: three parts of the same
    // address are 1 page but 3 cards.
    const pages = new Set(cards.map(({ url }) => url)).size
    const failed = cards.filter(({ state }) => state === 'failed').length
    // An address without a known site leaves an empty domain, which must not turn up among the
    // names.
    const sites = [...new Set(cards.map(({ domain }) => domain).filter(Boolean))]
    // While a single page is being read the deck stays closed. `open` is not reset by this, so it
    // is always used together with `canOpen`.
    const canOpen = !running || pages > 1
    const toggle = () => setOpen(!open)
    return (
      <div
        className={classNames(
          'tool web',
          running && 'running',
          failed === cards.length && !parts.some(part => wasStopped(part) || isDenied(part)) && 'failed',
          open && canOpen && 'open',
        )}
      >
        <ToolHead
          icon={<ReadIcon />}
          verb={readVerb(running, parts.every(isQueued) ? 1 : pages)}
          detail={running ? pageCard(running).domain : namesOf(sites)}
          status={running ? undefined : <ReadOutcome parts={parts} pages={pages} failed={failed} />}
          running={Boolean(running)}
          canOpen={canOpen}
          open={open}
          onClick={canOpen ? toggle : undefined}
        />
        {parts.map(part => part.status === 'waiting' && part.approval && <ApprovalCard key={part.id} part={part} />)}
        <SiteDeck
          sites={cards}
          latestFirst
          open={open && canOpen}
          onToggle={toggle}
          label={translate('展开读过的网页')}
        />
      </div>
    )
  },
  // The same pages come in a new list with every word of the answer.
  ({ parts }, next) => parts.length === next.parts.length && parts.every((part, i) => part === next.parts[i]),
)

const isDenied = ({ status }: ToolPart) => status === 'denied'

/**
 * The address and title come from the fetch's own record where it has them, else from the call's
 * arguments. A running part without a title gets an empty one, so that the card shows a blank line
 * and not the address.
 */
function pageCard(part: ToolPart): SiteCard {
  const meta = toolMeta<FetchMeta>(part, 'fetch')
  const url = meta?.url || textArg(parseToolArgs(part.args), 'url')
  const running = part.status === 'running'
  // A denied part gets a failed card as well, though the outcome tells the two apart.
  const failed = part.status === 'error' || part.status === 'denied'
  const digest = fetchDigest(part)
  return {
    key: part.id,
    url,
    title: meta?.title || (running ? '' : url),
    domain: siteOf(url),
    note: failed ? translate('没读到') : meta && readAmountLabel(meta),
    local: !failed && digest !== undefined && 'read' in digest,
    ...(running && { state: 'pending' }),
    ...(failed && { state: 'failed' }),
  }
}

function readVerb(running: ToolPart | undefined, pages: number): string {
  if (running) {
    const digest = fetchDigest(running)
    return translate(digest && 'reading' in digest ? '本机模型正在读' : '正在阅读')
  }
  return pages === 1 ? translate('阅读') : translate('阅读了 {0} 个网页', pages)
}

function ReadOutcome({ parts, pages, failed }: { parts: ToolPart[]; pages: number; failed: number }): ReactNode {
  // A part that waits or was stopped goes before a denied one, wherever they stand in the list.
  // Its tag takes the place of every count.
  const told = parts.find(part => part.status === 'waiting' || wasStopped(part)) ?? parts.find(isDenied)
  if (told) return <ToolStatusTag part={told} />
  // Denied and stopped parts have returned above, so none of them is told here as a failure.
  if (failed > 0) {
    return <span className="fail">{pages === 1 ? translate('失败') : translate('{0} 个没读到', failed)}</span>
  }
  // A digest that failed counts too: the badge has words for it.
  const digested = parts.some(part => {
    const digest = fetchDigest(part)
    return digest && !('reading' in digest)
  })
  if (digested) return <LocalDigestBadge parts={parts} />
  const metas = parts.flatMap(part => toolMeta<FetchMeta>(part, 'fetch') ?? [])
  const characters = metas.reduce((sum, meta) => sum + charactersRead(meta), 0)
  // Below 500 the rounding would give "0k", while 500 gives "1k". For a single page this is false,
  // which draws nothing, as its card has the amount.
  const amount = pages > 1 && characters >= 500 && translate('共 {0}k 字', Math.round(characters / 1000))
  if (metas.some(({ server }) => server)) {
    return (
      <>
        <ServerSideBadge tip={translate('由 Anthropic 官方在服务器端读取')} />
        {amount}
      </>
    )
  }
  // One address in several parts was read piece by piece, so the number of pieces is told.
  return pages === 1 && parts.length > 1 ? translate('分 {0} 段读', parts.length) : amount
}
