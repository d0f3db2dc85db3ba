/*
 * Runs a trial search from the settings page and shows its hits, or the error as a warning. The
 * query is local state, while the engine and its keys come from the store; useTrial runs the call
 * and supplies the result, busy flag and error that decide what is drawn.
 */
import { useState } from 'react'
import { siteOf } from '../../../shared/basics/addresses'
import { translate } from '../../../shared/texts/translate'
import type { SearchHit } from '../../../shared/workspace'
import { useTrial } from '../../content/use-action'
import { Button } from '../../kit/Button'
import { Finding } from '../../kit/Finding'
import { SettingsSection } from '../../kit/forms/SettingRow'
import { TextInput } from '../../kit/forms/TextInput'
import { ipcClient } from '../../state'
import { useSettings } from '../use-settings'
import './SearchTest.css'

/** One search with the settings as they stand, by the chosen engine alone. */
export function SearchTest() {
  const webSearch = useSettings(settings => settings.webSearch)
  // The function form translates the sample query on the first render only, so later renders leave
  // the user's text alone.
  const [query, setQuery] = useState(() => translate('今天的科技新闻'))
  const { result: hits, busy, error, start } = useTrial(() => ipcClient.testSearch(query, webSearch))
  // Enter does not pass through the button, so both check this; a query of spaces starts nothing.
  const ready = query.trim() !== ''
  return (
    <SettingsSection title={translate('测试')}>
      <div className="search-test">
        <TextInput value={query} aria-label={translate('测试')} onChange={setQuery} onEnter={() => ready && start()} />
        <Button loading={busy} disabled={!ready} onClick={start}>
          {translate('搜索')}
        </Button>
      </div>
      {(hits || error) && (
        <div className="search-outcome" role="status">
          {hits ? <Hits hits={hits} /> : <Finding kind="warn" text={error} />}
        </div>
      )}
    </SettingsSection>
  )
}

function Hits({ hits }: { hits: SearchHit[] }) {
  // An empty array is truthy, so a search without hits arrives here and gets a text of its own.
  if (hits.length === 0) return <p className="finding">{translate('没有结果')}</p>
  return (
    <ul className="search-hits">
      {hits.map(({ url, title }, i) => (
        <li key={i}>
          <button type="button" className="link-button ell" onClick={() => void ipcClient.openExternal(url)}>
            {title}
          </button>
          <small>{siteOf(url)}</small>
        </li>
      ))}
    </ul>
  )
}
