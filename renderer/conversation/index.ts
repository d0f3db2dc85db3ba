export { Thread } from './Thread'
