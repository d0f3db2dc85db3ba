/** What the page asks of model services outside of turns. Read with the first such request. */
export { completeOnce, listProviderModels, probeProvider } from '../../models'
