export { importHtmlSlides } from './html/import-slides'
export { layoutDeck } from './layout-deck'
