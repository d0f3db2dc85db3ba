export { RewindDialog } from './RewindDialog'
