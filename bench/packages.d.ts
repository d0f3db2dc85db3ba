// These packages are installed only when the measurements run.
declare module 'gpt-tokenizer' {
  export function countTokens(text: string): number
}
declare module 'write-file-atomic' {
  const writeFileAtomic: { sync(path: string, text: string): void }
  export default writeFileAtomic
}
