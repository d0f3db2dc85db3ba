/*
 * Signs users in by email: one route gives out a code, the other takes it and answers with a
 * token. `codes` keeps for each address how many were sent and how many tries are left, and a
 * right code deletes the entry, so both counts start anew. `tokens` leads from a token to its
 * user, and a new sign-in leaves the older ones in place.
 */
import { randomUUID } from 'node:crypto'
import type { Books, User } from './books'
import { type Call, type Routes, refuse } from './route'

/** Codes and tokens. Every code is 123456 and allows five tries; an address gets three codes that it doesn't use. */
export class SignIns {
  readonly tokens = new Map<string, User>()
  private readonly codes = new Map<string, { sent: number; left: number }>()

  constructor(private readonly books: Books) {}

  /** What needs no token. */
  readonly routes: Routes = {
    'POST /v1/auth/code': ({ body: { email } }: Call<{ email: string }>) => {
      if (email.includes('nobody')) refuse('mail_failed')
      const sent = (this.codes.get(email)?.sent ?? 0) + 1
      // The fourth code is refused before anything is stored, so the third keeps the tries it has
      // left.
      if (sent > 3) refuse('too_many', {}, 429)
      this.codes.set(email, { sent, left: 5 })
      return { resendIn: 60 }
    },
    'POST /v1/auth/verify': ({ body: { email, code } }: Call<{ email: string; code: string }>) => {
      const tries = this.codes.get(email) ?? refuse('no_code')
      if (tries.left === 0) refuse('too_many_tries')
      // The count falls in the stored entry before the refusal: the first wrong code answers
      // `left` 4, the fifth 0, and after that even the right one is refused above.
      if (code !== '123456') refuse('wrong_code', { left: --tries.left })
      this.codes.delete(email)
      // Asked before `userOf`, so that `isNew` tells of the time before this sign-in.
      const isNew = !this.books.users.some(user => user.email === email)
      const user = this.books.userOf(email)
      // By now the code is used up, so a disabled user has to ask for another one, and gets no
      // token.
      if (user.disabled) refuse('disabled', {}, 403)
      user.lastLoginAt = Date.now()
      const token = randomUUID()
      this.tokens.set(token, user)
      return { token, user: { ...user, billing: this.books.billingOf(user), isNew } }
    },
  }
}
