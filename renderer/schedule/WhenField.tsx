/*
 * Edits the fields of a schedule without holding any state: each change goes to the parent as a
 * whole new ScheduleFields, and the next render works out the schedule, its validity and the
 * preview from what comes back. Nothing is blocked here when the fields make no usable schedule;
 * the preview just gives the reason and is marked as bad.
 */
import { weekdayNames } from '../../shared/cron/describe'
import { localeTag, translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { Field } from '../kit/forms/Field'
import { SegmentedControl } from '../kit/forms/SegmentedControl'
import { TextInput } from '../kit/forms/TextInput'
import { neverRuns, previewOf, type ScheduleFields, scheduleOf } from './schedule-fields'

interface WhenFieldProps {
  fields: ScheduleFields
  onChange(fields: ScheduleFields): void
}

/** The kind of a schedule, the controls of that kind, and in words what they come to. */
export function WhenField({ fields, onChange }: WhenFieldProps) {
  const { kind } = fields
  // Null while a cron expression can't be parsed. The current time also stands in for a date that
  // parseTaskTime can't read.
  const schedule = scheduleOf(fields, Date.now())
  // Two cases count as bad: no schedule at all, or one for which neverRuns has a reason. A single
  // run set for 14:00 is bad at 14:05, because its time is not after now.
  const isBad = !schedule || neverRuns(schedule, Date.now()) !== undefined
  // Binds one field to a control. For "minute" it gives fields.minute as the value, and typing 15
  // sends a copy of all fields with minute "15". The values of other kinds survive, so switching
  // the kind and back loses nothing.
  const control = <Name extends keyof ScheduleFields>(name: Name) => ({
    value: fields[name],
    // Copies the fields of this render, so a second change sent before the parent renders again
    // would undo the first.
    onChange: (value: ScheduleFields[Name]) => onChange({ ...fields, [name]: value }),
  })
  const lang = localeTag() // the browser reads it of the field alone when it makes one
  const kinds: { value: ScheduleFields['kind']; label: string }[] = [
    { value: 'manual', label: translate('手动') },
    { value: 'hourly', label: translate('每小时') },
    { value: 'daily', label: translate('每天') },
    { value: 'weekdays', label: translate('工作日') },
    { value: 'weekly', label: translate('每周') },
    { value: 'cron', label: translate('自定义') },
    { value: 'once', label: translate('一次') },
  ]
  // Three kinds share the time control, and "manual" has none. The time may be empty while it is
  // being edited; leaving the control then fills in 09:00.
  return (
    <Field label={translate('什么时候运行')}>
      <SegmentedControl className="when-kinds" options={kinds} {...control('kind')} />
      <div className="when-controls">
        {kind === 'hourly' && (
          <span className="when-minute">
            {translate('第')}
            <TextInput type="number" min={0} max={59} {...control('minute')} />
            {translate('分')}
          </span>
        )}
        {kind === 'weekly' && (
          <SegmentedControl
            options={weekdayNames().map((label, day) => ({ value: String(day), label }))}
            {...control('day')}
          />
        )}
        {['daily', 'weekdays', 'weekly'].includes(kind) && (
          <TextInput
            type="time"
            lang={lang}
            {...control('time')}
            onBlur={() => onChange({ ...fields, time: fields.time || '09:00' })}
          />
        )}
        {kind === 'cron' && (
          <TextInput
            className="when-cron"
            placeholder="0 9 * * 1-5"
            spellCheck={false}
            aria-invalid={isBad}
            {...control('cron')}
          />
        )}
        {kind === 'once' && <TextInput type="datetime-local" lang={lang} aria-invalid={isBad} {...control('at')} />}
        <p role="status" className={classNames('when-preview num', isBad && 'bad')}>
          {previewOf(schedule, Date.now())}
        </p>
      </div>
    </Field>
  )
}
