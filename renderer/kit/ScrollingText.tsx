import type { ComponentProps } from 'react'

/** Text as it was written, in a box that may scroll. It takes the focus, for the keyboard scrolls what has it. */
export function ScrollingText(props: ComponentProps<'pre'>) {
  // biome-ignore lint/a11y/noNoninteractiveTabindex: see above
  return <pre tabIndex={0} {...props} />
}
