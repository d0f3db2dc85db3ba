/** A module with all that it imports, as one script text that fills the variable `layer`. */
declare module '*?bundle' {
  const script: string
  export default script
}
