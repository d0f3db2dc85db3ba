/*
 * Shows the profile card in a modal that follows the store's profileOpen flag; closing it only
 * clears the flag.
 */
import { Modal } from '../../kit/layers/Modal'
import { setProfileOpen, useStore } from '../../state'
import { ProfileCard } from './ProfileCard'
import './ProfileModal.css'

export function ProfileModal() {
  const open = useStore(state => state.profileOpen)
  return (
    <Modal className="profile" open={open} onClose={() => setProfileOpen(false)}>
      <ProfileCard />
    </Modal>
  )
}
