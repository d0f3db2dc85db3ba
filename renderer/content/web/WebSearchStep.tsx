/*
 * Draws one web search: a head with the query, its filters and the outcome, and below it the
 * results as a deck of cards. The deck is there while the search runs, with ghost cards until
 * there are results, and goes away if it ends with none. Query and filters come from the call's
 * arguments until the result's record has them. Only whether the deck is open is kept as state.
 */
import { memo, type ReactNode, useState } from 'react'
import { siteOf } from '../../../shared/basics/addresses'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { SearchMeta } from '../../../shared/workspace'
import { classNames } from '../../kit/class-names'
import { SearchIcon } from '../../kit/icons'
import { stepFailure } from '../steps/step-failure'
import { stepStateClass } from '../steps/step-state'
import { ToolHead } from '../steps/ToolHead'
import { ToolStatusTag } from '../steps/ToolStatusTag'
import { parseToolArgs, textArg } from '../steps/tool-args'
import { ServerSideBadge } from './ServerSideBadge'
import { SiteDeck } from './SiteDeck'
import { searchFilterTexts, searchProviderLabel } from './search-texts'

/** A search of the web, with the pages it found. */
export const WebSearchStep = memo(function WebSearchStep({ part }: { part: ToolPart }) {
  const [open, setOpen] = useState(false)
  const meta = toolMeta<SearchMeta>(part, 'search')
  const args = parseToolArgs(part.args)
  const running = part.status === 'running'
  // The same address may come twice among the results, so the index is part of the key.
  const sites = (meta?.results ?? []).map(({ title, url, snippet }, i) => ({
    key: `${i} ${url}`,
    url,
    title: title || url,
    domain: siteOf(url),
    snippet: snippet.trim(),
  }))
  // Without results there is nothing to open: the head takes no click, and the deck is kept
  // closed.
  const found = sites.length > 0
  const filters = searchFilterTexts(meta?.filters, args).join(' · ')
  const toggle = () => setOpen(!open)
  return (
    <div className={classNames('tool web', stepStateClass(part), open && found && 'open')}>
      <ToolHead
        icon={<SearchIcon />}
        verb={translate(running ? '正在搜索' : '搜索')}
        detail={
          <>
            {meta?.query || textArg(args, 'query')}
            {filters && <small className="search-filters">{filters}</small>}
          </>
        }
        status={running ? undefined : <SearchOutcome part={part} meta={meta} />}
        running={running}
        canOpen={found}
        open={open}
        onClick={found ? toggle : undefined}
      />
      {(running || found) && (
        <SiteDeck sites={sites} ghosts={3} open={open && found} onToggle={toggle} label={translate('展开搜索结果')} />
      )}
      {stepFailure(part)}
    </div>
  )
})

function SearchOutcome({ part, meta }: { part: ToolPart; meta: SearchMeta | undefined }): ReactNode {
  // The counts below hold only for a finished search; other states get their own tag.
  if (part.status !== 'done') return <ToolStatusTag part={part} />
  // A missing record and an empty list both read as no results.
  const count = meta?.results.length ? translate('{0} 个网页', meta.results.length) : translate('没有结果')
  if (meta?.server) {
    return (
      <>
        <ServerSideBadge tip={translate('由 Anthropic 官方在服务器端搜索（按次计费）')} />
        {count}
      </>
    )
  }
  // `via` is there when another engine stepped in. The tag names the one that searched, its tip
  // the one asked first and the reason for the change.
  if (!meta?.via) return count
  const { engine, from, why } = meta.via
  const name = searchProviderLabel(engine)
  return (
    <>
      <span className="tag" data-tip={translate('{0}：{1}。这次换用 {2} 搜索', searchProviderLabel(from), why, name)}>
        {name}
      </span>
      {count}
    </>
  )
}
