/*
 * Draws a native range input and gives its style the value's share of the range as --at: 30
 * between 20 and 60 gives 0.25. max must be above min.
 */
import type { CSSProperties } from 'react'
import './Slider.css'

interface SliderProps {
  value: number
  min: number
  max: number
  step: number
  /** Name for assistive technology. */
  label: string
  onChange(value: number): void
}

export function Slider({ value, min, max, step, label, onChange }: SliderProps) {
  return (
    <input
      type="range"
      className="slider"
      aria-label={label}
      style={{ '--at': (value - min) / (max - min) } as CSSProperties}
      {...{ value, min, max, step }}
      onChange={event => onChange(event.target.valueAsNumber)}
    />
  )
}
