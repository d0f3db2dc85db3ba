/*
 * Edits what a media model costs: one figure for a picture; for a video a unit, a cost for each
 * resolution, and the durations, ratios and interface that go with it. The parts share one `media`
 * object, and `change` merges their edits into it before passing it on. `res` is both the price
 * list and the list of resolutions on offer: a size is on while its key is there, even if its cost
 * is still empty.
 */
import { useState } from 'react'
import { allRatios } from '../../../../shared/media/video-interfaces'
import { translate } from '../../../../shared/texts/translate'
import { Field } from '../../../kit/forms/Field'
import { SegmentedControl } from '../../../kit/forms/SegmentedControl'
import { TextInput } from '../../../kit/forms/TextInput'
import { Chip, Chips } from '../../parts/Chips'
import { CostInput, type FormProps, SourceBadge } from './fields'
import { type MediaPriceForm, offeredDurations, resolutionChoices, type Source } from './media-form'
import './MediaPriceFields.css'

interface MediaProps {
  media: MediaPriceForm
  symbol: string
  change(fields: Partial<MediaPriceForm>): void
}

/** What a picture or a video costs, and which videos users can ask for. */
export function MediaPriceFields({ form: { kind, media }, symbol, onChange }: FormProps & { symbol: string }) {
  // The rest of `media` has to be spread in, because AddModelsDialog merges just the top level of
  // a form; the changed fields alone would replace all the other costs.
  const change: MediaProps['change'] = fields => onChange({ media: { ...media, ...fields } })
  // Any kind but 'image' falls through to the video fields, so a caller must keep chat models out,
  // as `PickFields` does.
  if (kind === 'image') {
    return (
      <Field label={translate('每张成本')}>
        <CostInput symbol={symbol} value={media.img} onChange={img => change({ img })} />
      </Field>
    )
  }
  const props = { media, symbol, change }
  return (
    <>
      <Field label={translate('计价')}>
        <SegmentedControl
          value={media.unit}
          options={[
            { value: 'second', label: translate('按秒') },
            { value: 'video', label: translate('按条') },
          ]}
          onChange={unit => change({ unit })}
        />
      </Field>
      <Resolutions {...props} />
      <Durations {...props} />
      <Ratios {...props} />
      <Field label={translate('上游的视频接口')}>
        <SegmentedControl
          value={media.api}
          options={[
            { value: 'auto', label: translate('自动') },
            { value: 'openai', label: 'OpenAI /videos' },
            { value: 'relay', label: translate('中转站 /video/generations') },
          ]}
          onChange={api => change({ api })}
        />
      </Field>
    </>
  )
}

const sourceTips: Record<Source, string> = {
  upstream: '分辨率、时长、比例是上游的模型列表里写的',
  known: '分辨率、时长、比例按这类模型常见的先填好了，以上游为准',
  guess: 'Tavrin 不知道这个模型能做什么，先随便填了常见的，照上游的说明改',
}

function Resolutions({ media: { unit, res, from }, symbol, change }: MediaProps) {
  const [choices] = useState(() => resolutionChoices(Object.keys(res))) // an unusual one can be turned on again
  return (
    <Field
      label={translate(unit === 'second' ? '每秒成本（按分辨率，点选它能做的）' : '每条成本（按分辨率，点选它能做的）')}
      aside={<SourceBadge from={from} tips={sourceTips} />}
    >
      <Chips>
        {choices.map(size => {
          // `others` is the price list without this size, which is what switching it off sends;
          // its cost is lost with it. An undefined cost means off and an empty one means on but
          // not yet priced: with { '720p': '0.5', '1080p': '' } both are on. A test for truthiness
          // would switch a size off as soon as its cost was cleared.
          const { [size]: cost, ...others } = res
          const setCost = (text: string) => change({ res: { ...res, [size]: text } })
          return (
            <span key={size} className="resolution">
              <Chip
                on={cost !== undefined}
                onClick={() => (cost === undefined ? setCost('') : change({ res: others }))}
              >
                {size.toUpperCase()}
              </Chip>
              {cost !== undefined && (
                <CostInput
                  label={translate('{0} 的成本', size.toUpperCase())}
                  symbol={symbol}
                  value={cost}
                  onChange={setCost}
                />
              )}
            </span>
          )
        })}
      </Chips>
    </Field>
  )
}

function Durations({ media: { durs }, change }: MediaProps) {
  // Parsed anew on each render, while the form keeps the raw text, so a half-typed range isn't
  // rewritten under the cursor. Text that yields no duration marks the field invalid.
  const { durations, durationRange } = offeredDurations(durs)
  return (
    <Field
      label={translate('能做的时长（秒）')}
      hint={durationRange ? translate('{0}–{1} 秒每一秒都能选', ...durationRange) : translate('可以写范围，如 5-30')}
    >
      <TextInput
        placeholder="5, 10 / 5-30"
        aria-invalid={durations.length === 0}
        value={durs}
        onChange={text => change({ durs: text })}
      />
    </Field>
  )
}

function Ratios({ media: { ratios }, change }: MediaProps) {
  // Taken once, when the field mounts, so a ratio outside `allRatios` keeps its chip after it is
  // switched off and can be chosen again.
  const [choices] = useState(() => [...new Set([...allRatios, ...ratios])])
  // A ratio switched on goes to the end, so the saved order is that of the clicks, not of the
  // chips: switching the first of two off and on again makes it the second.
  const toggle = (ratio: string) =>
    change({ ratios: ratios.includes(ratio) ? ratios.filter(other => other !== ratio) : [...ratios, ratio] })
  return (
    <Field label={translate('画面比例')}>
      <Chips>
        {choices.map(ratio => (
          <Chip key={ratio} on={ratios.includes(ratio)} onClick={() => toggle(ratio)}>
            {ratio}
          </Chip>
        ))}
      </Chips>
    </Field>
  )
}
