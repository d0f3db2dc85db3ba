import { useState } from 'react'
import { siteOf } from '../../../shared/site-of'
import { translate } from '../../../shared/texts/translate'
import type { SearchHit } from '../../../shared/workspace'
import { Button } from '../../kit/Button'
import { WarningIcon } from '../../kit/icons'
import { SettingsSection } from '../../kit/SettingRow'
import { TextInput } from '../../kit/TextInput'
import { cleanIpcError, ipcClient } from '../../state'
import { useSettings } from '../use-settings'
import './SearchTest.css'

/** One search with the settings as they stand, by the chosen engine alone. */
export function SearchTest() {
  const webSearch = useSettings(settings => settings.webSearch)
  const [query, setQuery] = useState(() => translate('今天的科技新闻'))
  const [running, setRunning] = useState(false)
  const [answer, setAnswer] = useState<{ hits: SearchHit[] } | { error: string }>()
  const ready = query.trim() !== '' && !running
  const search = async () => {
    setRunning(true)
    setAnswer(undefined)
    setAnswer(
      await ipcClient.testSearch(query, webSearch).then(
        hits => ({ hits }),
        error => ({ error: cleanIpcError(error) }),
      ),
    )
    setRunning(false)
  }
  return (
    <SettingsSection title={translate('测试')}>
      <div className="search-test">
        <TextInput
          value={query}
          aria-label={translate('测试')}
          onChange={setQuery}
          onKeyDown={event => {
            if (event.key === 'Enter' && !event.nativeEvent.isComposing && ready) void search()
          }}
        />
        <Button loading={running} disabled={!ready} onClick={search}>
          {translate('搜索')}
        </Button>
      </div>
      {answer && (
        <div role="status">{'error' in answer ? <Failure text={answer.error} /> : <Hits hits={answer.hits} />}</div>
      )}
    </SettingsSection>
  )
}

function Failure({ text }: { text: string }) {
  return (
    <p className="search-failure">
      <WarningIcon />
      {text}
    </p>
  )
}

function Hits({ hits }: { hits: SearchHit[] }) {
  if (hits.length === 0) return <p className="search-failure">{translate('没有结果')}</p>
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
