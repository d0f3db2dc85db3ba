export type { DeckWriteInput } from './deck-write-input'
export { describeTemplate, loadPptxTemplate } from './template/load-template'
export type { LoadedTemplate } from './template/read-template'
export { writeDeck } from './write-deck'
