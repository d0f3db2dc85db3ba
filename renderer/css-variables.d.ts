import 'react'

declare module 'react' {
  /** Components hand values to the stylesheet in variables. */
  interface CSSProperties {
    [variable: `--${string}`]: string | number | undefined
  }
}
