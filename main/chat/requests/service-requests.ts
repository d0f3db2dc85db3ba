/** What the page asks of model services outside of turns. Read with the first such request. */
export { completeOnce, findFirstAnswer, listProviderModels, probeProvider } from '../../models'
