export { CitationCard } from './citations/CitationCard'
export { MessageFoldModal, SummaryModal } from './SummaryModals'
export { Thread } from './Thread'
