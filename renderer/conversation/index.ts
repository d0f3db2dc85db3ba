export { MessageFoldModal, SummaryModal } from './SummaryModals'
export { Thread } from './Thread'
