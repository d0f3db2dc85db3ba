import type { User } from './books'

/** A request as its route sees it. The body is what the program sent: routes check what a real service would. */
export interface Call<Body = Record<string, unknown>> {
  user: User
  query: URLSearchParams
  body: Body
}

/** By method and path: "GET /v1/me". */
export type Routes = Record<string, (call: Call<never>) => object>

export class Refusal extends Error {
  constructor(
    readonly body: object,
    readonly status: number,
  ) {
    super(JSON.stringify(body))
  }
}

export function refuse(error: string, details: object = {}, status = 400): never {
  throw new Refusal({ error, ...details }, status)
}
