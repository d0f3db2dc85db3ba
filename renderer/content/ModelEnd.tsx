/*
 * Draws a badge for a model that has gone or goes within 30 days, and nothing for one with longer
 * to live.
 */
import { daysLeft, isGone } from '../../shared/models/model-end'
import type { ModelEntry } from '../../shared/models/providers'
import { localeTag, translate } from '../../shared/texts/translate'
import './ModelEnd.css'

const soon = 30

/** Says that a model has gone, or when it will. */
export function ModelEnd({ model }: { model: ModelEntry }) {
  // Gone is asked first, so it wins over soon. 30 days left still count as soon, 31 give null.
  const end = isGone(model) ? 'gone' : daysLeft(model) <= soon ? 'soon' : null
  if (end === 'gone') {
    return (
      <span className="model-end gone" data-tip={translate('服务里已经没有这个模型了。它能再回答时，这个标记会消失')}>
        {translate('已下线')}
      </span>
    )
  }
  // Computed for null too, but only 'soon' formats it.
  const date = new Date(model.caps?.ends ?? '')
  return (
    end && (
      <span className="model-end" data-tip={translate('服务会在这一天停用这个模型，到时候换一个')}>
        {translate(
          '{0} 下线',
          date.toLocaleDateString(localeTag(), { month: 'short', day: 'numeric', timeZone: 'UTC' }),
        )}
      </span>
    )
  )
}
