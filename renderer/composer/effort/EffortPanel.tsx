/*
 * Shows the thinking setting of one model: a headline, the slider, a note and, when the service
 * has refused the setting, a button to try again. The settled level comes in as `effort`. A drag
 * changes only the local `live` state, which feeds the headline and the note, until the slider
 * commits and `onPick` passes the level up. Models without a choice, and rejected ones, get a
 * disabled slider with no lit stops.
 */
import { useState } from 'react'
import { type EffortLevel, type EffortProfile, effortLevels, pickEffort } from '../../../shared/models/effort'
import type { ModelChoice } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { PowerPanel } from '../../content/power/PowerPanel'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { HelpIcon, RetryIcon } from '../../kit/icons'
import { RollingText } from '../../kit/motion/RollingText'
import {
  cachedLocalStatus,
  clearEffortRejected,
  effortLabels,
  isEffortRejected,
  isLocalProvider,
  updateSettings,
  useStore,
} from '../../state'
import { EffortSlider } from './EffortSlider'
import { effortDescription } from './effort-description'
import './EffortPanel.css'

interface EffortPanelProps {
  choice: ModelChoice
  profile: EffortProfile
  effort: EffortLevel
  onPick(level: EffortLevel): void
}

/** How deep the model thinks, from "not at all" to "as long as it takes". */
export function EffortPanel({ choice, profile, effort, onPick }: EffortPanelProps) {
  const rejected = useStore(({ settings }) => settings !== null && isEffortRejected(settings, choice))
  const { kind } = profile
  // A rejected model is handled like one with nothing to choose: no lit stops, no default mark and
  // no native value beside the note.
  const off = kind === 'none' || kind === 'always' || rejected
  // `way` is the signed number of stops of the last change and gives the headline its rolling
  // direction: from low (1) to max (5) it is 4, back again -4. `chosen` is the `effort` that was
  // last taken over.
  const [live, setLive] = useState({ level: effort, way: 0, chosen: effort })
  const [hint, setHint] = useState<EffortLevel | null>(null)
  // `chosen` stays as it was unless it is passed, so a level previewed during a drag isn't
  // mistaken for a new `effort`.
  const showLevel = (level: EffortLevel, chosen = live.chosen) =>
    setLive(last => ({ level, way: effortLevels.indexOf(level) - effortLevels.indexOf(last.level), chosen }))
  // Setting state while rendering makes React render again at once, before the old level reaches
  // the screen. Passing `effort` as `chosen` makes the condition false the next time; without that
  // it would loop.
  if (live.chosen !== effort) showLevel(effort, effort)

  const shown = kind === 'always' ? 'max' : kind === 'none' ? 'none' : live.level
  const { text, native } = effortDescription(profile, shown, isLocalProvider(choice.provider))
  const note = hint
    ? translate('没有「{0}」这一档，会停在「{1}」', nameOf(hint), nameOf(pickEffort(profile, hint)))
    : text
  // The slider gets the settled `effort`, not `live.level`, so key steps start from the committed
  // level. The note uses its text as key, so a changed text mounts a new paragraph instead of
  // altering the old one.
  return (
    <div className="effort-panel">
      <div className="ep-head">
        <h3>{translate('思考强度')}</h3>
        <span className="ep-help" data-tip={translate(help)}>
          <HelpIcon />
        </span>
        <RollingText
          className={classNames('ep-level', shown === 'max' && !off && 'max')}
          text={headlineOf(kind, rejected, shown)}
          dir={live.way}
        />
      </div>
      <div className="ep-ends">
        <span>{translate('更快')}</span>
        <span>{translate('更聪明')}</span>
      </div>
      <EffortSlider
        value={kind === 'always' ? 'max' : effort}
        lit={off ? [] : profile.stops}
        disabled={off}
        def={!off && profile.stops.length > 1 ? profile.default : undefined}
        onLive={level => showLevel(level)}
        onCommit={onPick}
        onHint={setHint}
      />
      <p key={note} className="ep-note">
        {note}
        {native && !hint && !off && <code>{native}</code>}
      </p>
      {rejected && (
        <div className="ep-rejected">
          {translate('服务商不接受思考设置，现在按模型默认的方式回答')}
          <Button size="sm" onClick={() => updateSettings(settings => clearEffortRejected(settings, choice))}>
            <RetryIcon />
            {translate('再试一次')}
          </Button>
        </div>
      )}
      <LocalNote choice={choice} />
      <hr className="ep-divider" />
      <PowerPanel />
    </div>
  )
}

const help = '模型回答前会先在“草稿纸”上推一遍。想得越久，难题答得越准，但也更慢、更费 tokens；闲聊和翻译用不着。'

const nameOf = (level: EffortLevel) => translate(effortLabels[level])

/**
 * `kind` is tested before `rejected`, so a model that can't be adjusted keeps its own headline
 * even after a rejection.
 */
function headlineOf(kind: EffortProfile['kind'], rejected: boolean, shown: EffortLevel): string {
  if (kind === 'always') return translate('总会思考')
  if (kind === 'none') return translate('不支持')
  return rejected ? translate('按默认') : nameOf(shown)
}

/** A local model's abilities are only known from its service. */
function LocalNote({ choice }: { choice: ModelChoice }) {
  const status = useStore(state => cachedLocalStatus(choice, state))
  // An undefined status shows nothing, null shows the text about asking, and an unreachable
  // service shows the text about the connection. Known thinking caps make the note needless.
  if (status === undefined || status?.reachable || choice.model.caps?.thinking) return null
  const text = status ? '连不上 Ollama，暂时看不出这个模型能否思考' : '正在向 Ollama 询问这个模型能否思考…'
  return <p className="ep-note">{translate(text)}</p>
}
