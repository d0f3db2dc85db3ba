/** Runs inside foreign pages, unseen by their own scripts. */
export { pageText } from './page-text'
export { searchResults } from './search-results'
