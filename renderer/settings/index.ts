export { SettingsModal } from './SettingsModal'
