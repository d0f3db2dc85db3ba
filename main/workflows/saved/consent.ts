import { createHash } from 'node:crypto'
import { shape } from '../../../shared/basics/shape'
import { JsonFile } from '../../shell'

interface Consent {
  /** Saved workflows that start without asking, each as "name@folder". */
  allowed: string[]
  /** Their scripts, each as "digest name@folder": another script under the name is another workflow. */
  scripts: string[]
  /** The user has approved a workflow before. */
  first: boolean
}

const consentShape = shape.record<Consent>({
  allowed: shape.or(shape.list(shape.text), []),
  scripts: shape.or(shape.list(shape.text), []),
  first: shape.or(shape.flag, false),
})

/** Strangers write scripts, so it has to be one that nobody can forge. */
function digestOf(script: string): string {
  return createHash('sha256').update(script).digest('hex')
}

/** Which workflows the user lets run without being asked again. */
export class WorkflowConsent {
  private loaded: { file: JsonFile<Consent>; consent: Consent } | undefined
  /** Scripts by conversation, until the program ends. */
  private readonly forNow = new Map<string, Set<string>>()

  constructor(private readonly path: string) {}

  get allowed(): readonly string[] {
    return this.state.consent.allowed
  }

  get given(): boolean {
    return this.state.consent.first
  }

  give(): void {
    if (!this.given) this.change({ first: true })
  }

  allow(key: string, script: string): void {
    const { scripts } = this.state.consent
    this.change({
      allowed: [...new Set([...this.allowed, key])],
      scripts: [...new Set([...scripts, `${digestOf(script)} ${key}`])],
    })
  }

  isAllowed(key: string, script: string): boolean {
    return this.allowed.includes(key) && this.state.consent.scripts.includes(`${digestOf(script)} ${key}`)
  }

  revoke(key: string): void {
    this.change({
      allowed: this.allowed.filter(other => other !== key),
      scripts: this.state.consent.scripts.filter(entry => !entry.endsWith(` ${key}`)),
    })
  }

  allowIn(convId: string, script: string): void {
    this.forNow.set(convId, new Set(this.forNow.get(convId)).add(digestOf(script)))
  }

  isAllowedIn(convId: string, script: string): boolean {
    return this.forNow.get(convId)?.has(digestOf(script)) === true
  }

  private get state() {
    if (!this.loaded) {
      const file = new JsonFile(this.path, consentShape)
      this.loaded = { file, consent: file.content ?? { allowed: [], scripts: [], first: false } }
    }
    return this.loaded
  }

  private change(changes: Partial<Consent>): void {
    const { file, consent } = this.state
    Object.assign(consent, changes)
    file.tryWrite(JSON.stringify(consent))
  }
}
