/*
 * Sets a translated name above a control and an optional hint below it; the hint is shown as
 * given, so callers translate it first.
 */
import { type ReactNode, useId } from 'react'
import { translate } from '../../shared/texts/translate'
import { SettingLabel } from '../kit/forms/setting-label'

/** A control with its name above it. */
export function GuideField({ label, hint, children }: { label: string; hint?: string; children: ReactNode }) {
  // A fresh id for each field keeps the labels apart when a page has several.
  const id = useId()
  return (
    <div className="guide-field">
      <b id={id}>{translate(label)}</b>
      <SettingLabel value={id}>{children}</SettingLabel>
      {hint && <small>{hint}</small>}
    </div>
  )
}
