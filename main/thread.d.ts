/** A module with all that it imports, as one script text for a thread: `new Worker(text, { eval: true })`. */
declare module '*?thread' {
  const text: string
  export default text
}

/** A file as its text. */
declare module '*?raw' {
  const text: string
  export default text
}
