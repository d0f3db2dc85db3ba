/*
 * Puts the parts of the memory settings together and loads the files and changes they show. One
 * listing feeds both lists, so they show the same state, and a new `memoryRev` has it read again.
 */
import { useLoaded } from '../../content/use-loaded'
import { useReturn } from '../../kit/use-return'
import { ipcClient, refreshMemoryView, useStore } from '../../state'
import { MemoryContents } from './MemoryContents'
import { MemoryOptions } from './MemoryOptions'
import { MemoryPreview } from './MemoryPreview'
import { RecentMemoryChanges } from './RecentMemoryChanges'
import './MemorySettingsPane.css'

export function MemorySettingsPane() {
  const revision = useStore(state => state.memoryRev)
  const listing = useLoaded(ipcClient.memoryList, revision).value
  useReturn(refreshMemoryView)
  // The options do not need the listing, so they are not held back by it.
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
