export { CountUp } from './CountUp'
export { ProfileModal } from './profile/ProfileModal'
export { UsagePane } from './UsagePane'
