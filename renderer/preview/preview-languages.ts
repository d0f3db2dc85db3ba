import { lookUp } from '../../shared/look-up'
import { codeLanguage } from '../content/code/languages'

/** Endings of file names that nobody writes after a code fence, by the highlighter's name for what is in them. */
const onlyInFileNames: Record<string, string> = {
  jsonl: 'json',
  cfg: 'ini',
  conf: 'ini',
  bib: 'latex',
  jl: 'julia',
  proto: 'protobuf',
}

/** How the code in a file is coloured. */
export function previewLanguage(extension: string): string {
  return lookUp(onlyInFileNames, extension) ?? codeLanguage(extension)
}
