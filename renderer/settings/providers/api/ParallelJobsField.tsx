/*
 * Sets how many pictures and videos a service makes at the same time. The control works with text,
 * so the counts become strings on the way in and numbers on the way out. Choosing 4 stores 4,
 * while choosing 0 stores undefined, which is read as 0 again at the next render.
 */
import { isImageModelEntry, isVideoModelEntry } from '../../../../shared/models/model-kinds'
import type { ProviderEntry } from '../../../../shared/models/providers'
import { translate } from '../../../../shared/texts/translate'
import { Field } from '../../../kit/forms/Field'
import { SegmentedControl } from '../../../kit/forms/SegmentedControl'
import { patchProvider } from '../../../state'

/** 0: the program finds out by itself. */
const parallelJobChoices = [0, 1, 2, 3, 4, 8]

/** How many pictures and videos a service is given at once. Only for one that makes any. */
export function ParallelJobsField({ provider: { id, models, maxJobs = 0 } }: { provider: ProviderEntry }) {
  // Models that are switched off count too, as enabled isn't looked at here. The field can appear
  // while the page is open, once a model is given an interface that makes it one for videos.
  if (!models.some(model => isVideoModelEntry(model) || isImageModelEntry(model))) return null
  return (
    <Field
      label={translate('同时生成')}
      hint={
        maxJobs > 0
          ? translate(
              '这个服务一次最多同时生成 {0} 个图片或视频，多出来的在卡片上显示「排队中」，轮到了再开始。',
              maxJobs,
            )
          : translate(
              '一次要生成好几个时，同时交给这个服务。服务商说太忙时，后面的自动排队，Tavrin 也会记住它一次能接几个。',
            )
      }
    >
      <SegmentedControl
        value={String(parallelJobChoices.includes(maxJobs) ? maxJobs : 0)}
        options={parallelJobChoices.map(count => ({ value: String(count), label: count || translate('自动') }))}
        onChange={value => patchProvider(id, { maxJobs: Number(value) || undefined })}
      />
    </Field>
  )
}
