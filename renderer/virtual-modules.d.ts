declare module 'virtual:icon-outlines' {
  /** SVG path data on a ground of 256 × 256, by names such as "shopping-cart". */
  const outlines: Record<string, string>
  export default outlines
}

declare module 'virtual:icon-lines' {
  /** The same, of icons that are drawn in lines. */
  const outlines: Record<string, string>
  export default outlines
}
