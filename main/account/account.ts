import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import type { Secrets } from '../../desktop'
import type { AccountBilling, AccountView } from '../../shared/account/account'
import { shape } from '../../shared/basics/shape'
import { deleteFile, keepOutOfLog, lateWrites, readJsonFile, writeFileAtomic } from '../shell'
import { billingShape } from './answers'

export interface SignIn {
  email: string
  admin: boolean
  createdAt: number
  token: string
  billing?: AccountBilling
}

const { text, number, flag, record, or } = shape
const signInShape = record<SignIn & { enc?: boolean }>(
  { email: text, token: text, admin: or(flag, false), createdAt: or(number, 0) },
  { billing: billingShape },
)

/** The user's sign-in, kept over restarts only where the system can seal its key. */
export class Account {
  private signIn: SignIn | null

  constructor(
    private readonly path: string,
    private readonly secrets: Secrets,
    private readonly changed: () => void,
  ) {
    this.signIn = this.read()
    if (this.token) keepOutOfLog([this.token], 'account')
  }

  get signedIn(): boolean {
    return this.signIn !== null
  }

  /** Null when signed out, and when the stored one can't be opened any more. */
  get token(): string | null {
    return this.signIn?.token || null
  }

  get balance(): number | undefined {
    return this.signIn?.billing?.balance
  }

  view(available: boolean): AccountView {
    if (!this.signIn) return { available, signedIn: false }
    const { token: _, ...shown } = this.signIn
    return { available, signedIn: true, ...shown }
  }

  begin(signIn: SignIn): void {
    this.signIn = signIn
    keepOutOfLog([signIn.token], 'account')
    this.write(signIn)
    this.changed()
  }

  /** The service may know the user under another address by now. */
  rename({ email, admin }: Pick<SignIn, 'email' | 'admin'>): void {
    if (!this.signIn || (this.signIn.email === email && this.signIn.admin === admin)) return
    this.begin({ ...this.signIn, email, admin })
  }

  forget(): void {
    if (!this.signIn) return
    this.signIn = null
    this.changed()
    lateWrites.forget(this.path)
    deleteFile(this.path)
  }

  /** Fields without a value keep the old one; an empty `buyUrl` goes away. */
  patchBilling(fields: Partial<AccountBilling>): void {
    if (!this.signIn) return
    const given = Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))
    const { buyUrl, ...billing } = { open: false, balance: 0, pay: [], ...this.signIn.billing, ...given }
    this.signIn.billing = buyUrl ? { ...billing, buyUrl } : billing
    this.write(this.signIn)
    this.changed()
  }

  /** On a full disk it holds all the same, and is written later: a card that was redeemed must not be reported as a failure. */
  private write({ token, ...rest }: SignIn): void {
    const sealed = this.secrets.available
      ? { token: Buffer.from(this.secrets.seal(token)).toString('base64'), enc: true }
      : {}
    lateWrites.write(this.path, () => {
      mkdirSync(dirname(this.path), { recursive: true })
      writeFileAtomic(this.path, JSON.stringify({ ...rest, ...sealed }, null, 1))
    })
    if (!this.secrets.available) void this.sealLater()
  }

  /** The system's key store may have to be opened first. */
  private async sealLater(): Promise<void> {
    if ((await this.secrets.prepare()) && this.signIn) this.write(this.signIn)
  }

  private read(): SignIn | null {
    const stored = signInShape(readJsonFile(this.path))
    // A key store that stayed locked may open at the next start: until then the user is signed out, and the file stays.
    if (!stored || (stored.enc && !this.secrets.available)) return null
    const { email, admin, createdAt, billing } = stored
    return { email, admin, createdAt, billing, token: stored.enc ? this.opened(stored.token) : stored.token }
  }

  private opened(token: string): string {
    try {
      return this.secrets.open(Buffer.from(token, 'base64'))
    } catch {
      return '' // sealed on another computer: the service will ask for a new sign-in
    }
  }
}
