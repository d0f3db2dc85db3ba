/*
 * Shows the settings for the next video as chips that open a panel each, with the estimated cost
 * beside them. The model's spec says which parameters there are, and resolveMediaChoices combines
 * it with the settings and the attached pictures into the values that the chips, the panels and
 * the cost all use. Changes run the other way: a control reports only the keys it changed, store
 * merges them into the settings under the model's key, and the changed settings draw everything
 * again. The components here keep no copy of a value, only whether a chip is open and where its
 * button is.
 */
import { type ReactNode, useState } from 'react'
import type { GenParamKey } from '../../../shared/chat/generation'
import type { VideoSpec } from '../../../shared/media/video-interfaces'
import { isValidGenParam, videoSpecFor } from '../../../shared/media/video-spec'
import { estimateVideoCost, formatPrice } from '../../../shared/models/prices'
import type { ModelChoice } from '../../../shared/models/providers'
import type { MediaDefaults, Settings } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { TimeIcon } from '../../kit/icons'
import { Popover } from '../../kit/layers/Popover'
import { modelKeyOf, resolveMediaChoices, updateSettings, useStore } from '../../state'
import { draftKeyOf, useDraft } from '../drafts'
import { DurationSlider } from './DurationSlider'
import { RatioIcon } from './RatioIcon'
import './VideoParamChips.css'

/**
 * Derived from the resolver, so a change of its result shows up here as a type error instead of
 * going unnoticed.
 */
type Values = ReturnType<typeof resolveMediaChoices>['values']
type Change = Partial<MediaDefaults> & { count?: number }

/** How the next video will be: its look, its length, and what it will cost. */
export function VideoParamChips({ choice }: { choice: ModelChoice }) {
  const settings = useStore(state => state.settings)
  const { chips } = useDraft(useStore(draftKeyOf))
  const spec = videoSpecFor(choice)
  // The hooks stand above this return because React needs the same ones on every render.
  if (!settings || !spec) return null // a model that is asked in words only
  // A picture that is on its way out no longer counts, so the values already fit the message
  // without it.
  const withPicture = chips.some(({ kind, leaving }) => kind === 'image' && !leaving)
  const { values, count } = resolveMediaChoices(settings, choice, spec, withPicture)
  // Builds on the settings that updateSettings passes in, not on those of this render, which may
  // be older by the time of a click.
  const store = (change: Change) => updateSettings(now => withChoice(now, choice, change))
  const cost = estimateVideoCost(choice.model, values, count)
  // Undefined where the length cannot be chosen. The chip then gets no panel and only shows the
  // length, or a dash if there is none.
  const duration = spec.params.find(({ key }) => key === 'duration')
  return (
    <>
      <ParamChip
        tip={translate('画面比例、清晰度、一次生成几个')}
        face={<Look values={values} count={count} />}
        panel={<LookPanel spec={spec} values={values} count={count} onChange={store} />}
      />
      <ParamChip
        tip={translate(duration ? '视频时长' : '这个模型的时长是固定的')}
        face={
          <>
            <TimeIcon />
            {values.duration ? `${values.duration}s` : '—'}
          </>
        }
        panel={
          duration && (
            <div className="vc-panel">
              <h3>{translate('选择视频生成时长')}</h3>
              <DurationSlider
                p={duration}
                value={values.duration ?? duration.default}
                ok={value => isValidGenParam(spec, duration, value)}
                onChange={value => store({ duration: value })}
              />
              {duration.loose && (
                <p>{translate('这个模型的时长上限 Tavrin 不知道：按你选的发送，不支持时服务商会说明')}</p>
              )}
            </div>
          )
        }
      />
      {cost !== undefined && (
        <span className="vc-cost num" data-tip={translate('交给模型时从 Tavrin 余额扣这么多；没做成的会退回')}>
          {formatPrice(cost)}
        </span>
      )}
    </>
  )
}

function withChoice(settings: Settings, choice: ModelChoice, change: Change): Settings {
  const { choices } = settings.media
  const key = modelKeyOf(choice)
  // Copies each level down to the entry of this model and replaces only the given keys: with a
  // ratio of "16:9" and a count of 2 stored, a change of the count to 3 keeps the ratio. Where no
  // choices or no entry exist yet, the spread adds nothing and the first change creates them.
  // Entries of other models stay as they are.
  return { ...settings, media: { ...settings.media, choices: { ...choices, [key]: { ...choices?.[key], ...change } } } }
}

/** A chip with one setting. Without a panel there is nothing to choose. */
function ParamChip({ tip, face, panel }: { tip: string; face: ReactNode; panel: ReactNode }) {
  const [open, setOpen] = useState(false)
  // State and not a ref, so that the chip renders again once the button exists and the Popover
  // gets it as its anchor.
  const [button, setButton] = useState<HTMLButtonElement | null>(null)
  return (
    <>
      <button
        ref={setButton}
        type="button"
        className={classNames('bar-choice vc-chip num', open && 'open', !panel && 'fixed')}
        data-tip={open ? undefined : tip}
        aria-expanded={panel ? open : undefined}
        onClick={() => panel && setOpen(!open)}
      >
        {face}
      </button>
      <Popover
        anchor={button}
        open={open}
        onClose={() => setOpen(false)}
        placement="top-start"
        offset={10}
        className="vc-pop"
      >
        {panel}
      </Popover>
    </>
  )
}

function Look({ values, count }: { values: Values; count: number }) {
  const { ratio, resolution } = values
  // A ratio or resolution without a value is filtered out below. With "16:9", "1080p" and 2 the
  // chip reads 16:9, 1080P, 2; with neither of the first two only the count is left.
  const parts = [ratio && labelOf('ratio', ratio), resolution && labelOf('resolution', resolution), count]
  return (
    <>
      {ratio && <RatioIcon ratio={ratio} />}
      {parts.filter(Boolean).map((part, i) => (
        <span key={i} className="vc-part">
          {part}
        </span>
      ))}
    </>
  )
}

interface LookPanelProps {
  spec: VideoSpec
  values: Values
  count: number
  /**
   * Gets only the changed keys, never the whole set of values.
   */
  onChange(change: Change): void
}

/**
 * The count goes into its control as text and is turned back into a number before it is reported,
 * so the settings hold a number.
 */
function LookPanel({ spec, values, count, onChange }: LookPanelProps) {
  return (
    <div className="vc-panel">
      <h3>{translate('选择比例')}</h3>
      <ParamControl name="ratio" spec={spec} value={values.ratio} onChange={ratio => onChange({ ratio })} />
      <h3>{translate('选择分辨率')}</h3>
      <ParamControl
        name="resolution"
        spec={spec}
        value={values.resolution}
        onChange={resolution => onChange({ resolution })}
      />
      <h3>{translate('选择生成数量')}</h3>
      <SegmentedControl
        value={String(count)}
        options={['1', '2', '3', '4'].map(value => ({ value, label: value }))}
        onChange={value => onChange({ count: Number(value) })}
      />
      {count > 1 && <p>{translate('同时生成 {0} 个，费用也是 {0} 份', count)}</p>}
    </div>
  )
}

interface ParamControlProps {
  name: 'ratio' | 'resolution'
  spec: VideoSpec
  value: string | undefined
  onChange(value: string): void
}

function ParamControl({ name, spec, value = '', onChange }: ParamControlProps) {
  const options = spec.params.find(({ key }) => key === name)?.options
  // Nothing to choose from: a known value is shown as fixed, and without one the text says that
  // the model decides.
  if (!options) return <p>{value ? translate('固定 {0}', labelOf(name, value)) : translate('由模型决定')}</p>
  // "adaptive" comes from a flag of the spec and is not among the listed ratios, so it is put
  // behind them, in a new array that leaves the one in the spec unchanged.
  const offered = name === 'ratio' && spec.adaptive ? [...options, 'adaptive'] : options
  return (
    <SegmentedControl
      className={`vc-${name}`}
      value={value}
      options={offered.map(option => ({
        value: option,
        label: (
          <>
            {name === 'ratio' && <RatioIcon ratio={option} size={16} />}
            {labelOf(name, option)}
          </>
        ),
      }))}
      onChange={onChange}
    />
  )
}

function labelOf(name: GenParamKey, value: string): string {
  // Comes before the look at the name, so "adaptive" is translated for any parameter. Otherwise
  // "1080p" as a resolution becomes "1080P", while a ratio stays as it is.
  if (value === 'adaptive') return translate('自适应')
  return name === 'resolution' ? value.toUpperCase() : value
}
