export { describeTemplate } from './template/describe-template'
export { loadPptxTemplate } from './template/load-template'
export type { LoadedTemplate } from './template/read-template'
export { type DeckWriteInput, writeDeck } from './write-deck'
