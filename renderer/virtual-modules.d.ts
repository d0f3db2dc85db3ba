declare module 'virtual:icon-outlines' {
  /** SVG path data on a ground of 256 × 256, by names such as "shopping-cart". */
  const outlines: Record<string, string>
  export default outlines
}
