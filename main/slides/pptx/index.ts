export { describeTemplate, loadPptxTemplate } from './template/load-template'
export type { LoadedTemplate } from './template/read-template'
export { type DeckWriteInput, writeDeck } from './write-deck'
