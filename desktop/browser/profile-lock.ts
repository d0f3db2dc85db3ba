import { readlinkSync, statfsSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { deleteFile } from '../system/delete-files.mjs'

/** NFS, SMB in its versions, and FUSE, behind which there may be SSH: what `statfs` calls them on Linux. */
const sharedFileSystems = [0x6969, 0x517b, 0xff534d42, 0xfe534d42, 0x65735546]

/**
 * While it runs, a browser notes the computer's name in its profile, and no browser on a computer of another name opens
 * that. The note stays when the profile is copied from a running program, and after a crash. On a disk of our own, nobody
 * else can be at work.
 */
export function dropLockOfOtherComputer(profile: string): void {
  const lock = join(profile, 'SingletonLock')
  try {
    const owner = readlinkSync(lock).replace(/-\d+$/, '')
    if (owner !== hostname() && !sharedFileSystems.includes(statfsSync(profile).type)) deleteFile(lock)
  } catch {
    // There is none: the browser ended in order, or this is Windows.
  }
}
