/** A module with all that it imports, as one script text for a thread: `new Worker(text, { eval: true })`. */
declare module '*?thread' {
  const text: string
  export default text
}

/** The same as a file, where there is one: `inThread` takes either. */
declare module '*?thread-file' {
  const script: string | URL
  export default script
}

/** A file as its text. */
declare module '*?raw' {
  const text: string
  export default text
}
