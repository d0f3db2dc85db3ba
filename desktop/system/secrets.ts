import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { Secrets } from '../api'

/** Where the system keeps our key: open to this user alone, and only while logged in. */
export interface KeyStore {
  /** Null only where the store says that there is none: then a new one takes its place. Whatever else is wrong, it throws. */
  find(): Promise<Uint8Array | null>
  keep(key: Uint8Array): Promise<void>
}

const cipher = 'aes-256-gcm'
const nonceLength = 12
const tagLength = 16

/** Seals texts with a key that only the system's key store knows. */
export async function createSecrets(store: KeyStore, log: (...parts: unknown[]) => void): Promise<Secrets> {
  let key: Uint8Array = randomBytes(32)
  let kept = false
  let unread = false
  let keeping: Promise<boolean> | null = null
  const look = async () => {
    const found = await store.find()
    kept = found !== null
    key = found ?? key
  }
  const keep = async () => {
    try {
      if (!kept) await look() // what another one has sealed would be lost
      if (!kept) await store.keep(key)
      kept = true
    } catch (error) {
      log('secrets: the key was not kept', error)
    }
    return kept
  }

  await look().catch(error => {
    log('secrets: the key store gives no key', error)
    unread = true
  })

  return {
    unread,
    get available() {
      return kept
    },
    prepare() {
      keeping ??= keep() // the user is asked once
      return keeping
    },
    seal(text) {
      const nonce = randomBytes(nonceLength)
      const sealing = createCipheriv(cipher, key, nonce)
      const sealed = Buffer.concat([sealing.update(text, 'utf8'), sealing.final()])
      return Buffer.concat([nonce, sealing.getAuthTag(), sealed])
    },
    open(bytes) {
      const opening = createDecipheriv(cipher, key, bytes.subarray(0, nonceLength), { authTagLength: tagLength })
      opening.setAuthTag(bytes.subarray(nonceLength, nonceLength + tagLength))
      return Buffer.concat([opening.update(bytes.subarray(nonceLength + tagLength)), opening.final()]).toString('utf8')
    },
  }
}
