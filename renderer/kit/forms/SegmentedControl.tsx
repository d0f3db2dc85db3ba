import { type ReactNode, use } from 'react'
import { chooseByKey } from '../arrow-keys'
import { classNames } from '../class-names'
import { GlideHighlight } from '../motion/GlideHighlight'
import { SettingLabel } from './setting-label'
import './SegmentedControl.css'

interface SegmentOption<Value> {
  value: Value
  label: ReactNode
}

interface SegmentedControlProps<Value> {
  /** A value that is no option leaves all of them unchosen. */
  value: Value
  options: SegmentOption<Value>[]
  onChange(value: NoInfer<Value>): void
  className?: string
}

/** One of a few values. The Tab key leads to the chosen one, arrow keys to the others. */
export function SegmentedControl<Value extends string>({
  value,
  options,
  onChange,
  className,
}: SegmentedControlProps<Value>) {
  const reachable = options.some(option => option.value === value) ? value : options[0]?.value
  return (
    <div
      role="radiogroup"
      aria-labelledby={use(SettingLabel)}
      className={classNames('segmented', className)}
      onKeyDown={chooseByKey}
    >
      {options.map(option => (
        // biome-ignore lint/a11y/useSemanticElements: a native radio button has no room for a label
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          tabIndex={option.value === reachable ? 0 : -1}
          data-v={option.value}
          className={classNames('seg-btn', option.value === value && 'on')}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
      <GlideHighlight item=".seg-btn" active=".seg-btn.on" hover={false} className="seg-pill" />
    </div>
  )
}
