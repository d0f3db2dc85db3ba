/*
 * Lets the user settle the open parameters of a video, and sums the matter up in one line
 * afterwards. An unanswered part in the last message becomes a form: firstChoice fills in each
 * parameter, offered lists its options, and the button hands the whole choice to sendGenChoices.
 * In other cases a single line says what was confirmed, or that no answer came. valuesText words
 * the values for both views.
 */
import { memo, useState } from 'react'
import type { AskPart } from '../../shared/chat/conversation'
import type { GenParamKey, GenParams, VideoSpecParam } from '../../shared/chat/generation'
import { modelLabel } from '../../shared/models/model-labels'
import { translate } from '../../shared/texts/translate'
import { mediaParamNames, mediaValueLabel } from '../content/media/param-labels'
import { Button } from '../kit/Button'
import { Field } from '../kit/forms/Field'
import { SegmentedControl } from '../kit/forms/SegmentedControl'
import { CheckIcon, VideoIcon } from '../kit/icons'
import { getStoreState, sendGenChoices, useStore } from '../state'
import './VideoAskCard.css'

/** Asks for the settings of a video that are still open. `live`: it stands in the last message. */
export const VideoAskCard = memo(function VideoAskCard({ part, live }: { part: AskPart; live: boolean }) {
  const isAnswered = part.state === 'answered'
  if (live && !isAnswered) return <Question part={part} />
  // Only the parameters that were asked about are listed, in the order of the question; what the
  // model fixes stays out.
  const confirmed = valuesText(
    part.values,
    part.params.map(({ key }) => key),
  )
  return (
    <p className="video-ask-past">
      {isAnswered ? <CheckIcon weight="bold" /> : <VideoIcon />}
      {isAnswered ? translate('已确认：{0}', confirmed) : translate('生成视频前需要确认设置（没有回答）')}
    </p>
  )
})

function Question({ part }: { part: AskPart }) {
  const { model, prompt, params, values, missing } = part
  // The initializer runs on the first render only, so a later change to the part or the settings
  // doesn't overwrite what the user has picked.
  const [choice, setChoice] = useState<GenParams>(() =>
    Object.fromEntries(params.map(param => [param.key, firstChoice(part, param)])),
  )
  // True while the conversation on screen is streaming; the button is disabled for that time.
  const busy = useStore(({ streaming, currentId }) => Boolean(currentId && streaming[currentId]))
  // Values that are set but not asked about. With ratio and resolution in `values` and only ratio
  // in `params`, this gives resolution. 'adaptive' is left out.
  const fixed = (Object.keys(values) as GenParamKey[]).filter(
    key => values[key] !== 'adaptive' && !params.some(param => param.key === key),
  )
  return (
    <section className="video-ask">
      <header>
        <VideoIcon />
        <b>{translate('生成视频前，还需要确认这几项')}</b>
        <span className="tag ell">{modelLabel(model)}</span>
      </header>
      {prompt && <p className="video-ask-prompt">{prompt}</p>}
      {fixed.length > 0 && (
        <p className="video-ask-note">{translate('这个模型固定：{0}', valuesText(values, fixed))}</p>
      )}
      {params.map(({ key, options }) => (
        <Field
          key={key}
          label={mediaParamNames(key)}
          aside={
            missing.includes(key) && (
              <i
                className="video-ask-dot"
                role="img"
                aria-label={translate('你还没说')}
                data-tip={translate('你还没说')}
              />
            )
          }
        >
          <SegmentedControl
            value={choice[key] ?? ''}
            options={offered(part, key, options).map(value => ({ value, label: mediaValueLabel(key, value) }))}
            onChange={value => setChoice({ ...choice, [key]: value })}
          />
        </Field>
      ))}
      <footer>
        <Button variant="primary" disabled={busy} onClick={() => void sendGenChoices(choice)}>
          {translate('生成视频')}
        </Button>
        <span className="video-ask-note">{translate('也可以直接回复，比如「1080p 竖屏 10 秒」')}</span>
      </footer>
    </section>
  )
}

/**
 * The order of precedence matters: a value already in the part, then 'adaptive' for a ratio that
 * allows it, then the user's default from the settings, then the parameter's own. The user's
 * default counts only if it is among the options: '1080p' against ['480p', '720p'] falls back to
 * the parameter's own.
 */
function firstChoice({ values, adaptive }: AskPart, { key, options, default: own }: VideoSpecParam): string {
  const usual = getStoreState().settings?.media.defaults[key] ?? ''
  return values[key] ?? (key === 'ratio' && adaptive ? 'adaptive' : options.includes(usual) ? usual : own)
}

/** A length that the user has named may lie between the usual ones. */
function offered({ values, adaptive }: AskPart, key: GenParamKey, options: string[]): string[] {
  // The Set keeps a value that is already an option from showing twice: ['5', '10'] with '7' gives
  // three entries, with '10' still two. The empty arrays vanish in flat().
  return [...new Set([key === 'ratio' && adaptive ? 'adaptive' : [], options, values[key] ?? []].flat())]
}

function valuesText(values: GenParams, keys: GenParamKey[]): string {
  // A key without a value yields an empty array, which flatMap drops, so no stray separator
  // appears.
  return keys.flatMap(key => (values[key] ? mediaValueLabel(key, values[key]) : [])).join(' · ')
}
