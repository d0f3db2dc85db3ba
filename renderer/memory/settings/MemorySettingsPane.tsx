import { useEffect } from 'react'
import { useLoaded } from '../../content/use-loaded'
import { ipcClient, refreshMemoryView, useStore } from '../../state'
import { MemoryContents } from './MemoryContents'
import { MemoryOptions } from './MemoryOptions'
import { MemoryPreview } from './MemoryPreview'
import { RecentMemoryChanges } from './RecentMemoryChanges'
import './MemorySettingsPane.css'

export function MemorySettingsPane() {
  const revision = useStore(state => state.memoryRev)
  const listing = useLoaded(ipcClient.memoryList, revision).value
  // The user may come back from editing the files.
  useEffect(() => {
    window.addEventListener('focus', refreshMemoryView)
    return () => window.removeEventListener('focus', refreshMemoryView)
  }, [])
  return (
    <>
      <MemoryOptions />
      {listing && (
        <>
          <MemoryContents files={listing.files} />
          {listing.changes.length > 0 && <RecentMemoryChanges changes={listing.changes} />}
          <MemoryPreview />
        </>
      )}
    </>
  )
}
