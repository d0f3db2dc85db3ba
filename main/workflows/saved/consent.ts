import { shape } from '../../../shared/shape'
import { JsonFile } from '../../shell'

interface Consent {
  /** Saved workflows that start without asking, each as "name@folder". */
  allowed: string[]
  /** The user has approved a workflow before. */
  first: boolean
}

const consentShape = shape.record<Consent>({
  allowed: shape.or(shape.list(shape.text), []),
  first: shape.or(shape.flag, false),
})

/** Which workflows the user lets run without being asked again. */
export class WorkflowConsent {
  private loaded: { file: JsonFile<Consent>; consent: Consent } | undefined
  /** Names of scripts by conversation, until the program ends. */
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

  allow(key: string): void {
    this.change({ allowed: [...new Set([...this.allowed, key])] })
  }

  revoke(key: string): void {
    this.change({ allowed: this.allowed.filter(other => other !== key) })
  }

  allowIn(convId: string, name: string): void {
    this.forNow.set(convId, new Set(this.forNow.get(convId)).add(name))
  }

  isAllowedIn(convId: string, name: string): boolean {
    return this.forNow.get(convId)?.has(name) === true
  }

  private get state() {
    if (!this.loaded) {
      const file = new JsonFile(this.path, consentShape)
      this.loaded = { file, consent: file.content ?? { allowed: [], first: false } }
    }
    return this.loaded
  }

  private change(changes: Partial<Consent>): void {
    const { file, consent } = this.state
    Object.assign(consent, changes)
    file.tryWrite(JSON.stringify(consent))
  }
}
