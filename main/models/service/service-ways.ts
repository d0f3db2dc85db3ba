/**
 * What some services want in another way than the rest. They say so only by refusing, so it is known from their address.
 * What a relay or a new service refuses is learnt instead, see register.ts.
 */
export interface ServiceWays {
  /**
   * How a model that thinks can be made to call a certain tool. "unthinking": by its name, but not while it thinks.
   * "alone": as the only tool. Absent: by its name.
   */
  forces?: 'unthinking' | 'alone' | 'never'
  /** Each earlier answer needs its thinking, also where there was none. */
  wantsThoughts?: true
  /** Calls one tool at a time unless it is told otherwise. */
  asksForParallel?: true
  /** Without a limit, answers end long before the longest that the model can write. */
  needsLimit?: true
  /** Models take no other temperature than their own. */
  ownTemperature?: true
  /** Schemas may have a `type` or a choice of forms, not both, and no lists with a schema for each place. */
  plainSchemas?: true
  /** Models that draw in their answers do so only when pictures are asked for. */
  namesPictures?: true
}

const ways: [hosts: RegExp, ServiceWays][] = [
  [/\.deepseek\.com$/, { forces: 'unthinking', wantsThoughts: true }],
  [/\.aliyuncs\.com$/, { forces: 'unthinking', asksForParallel: true }],
  [
    /\.(moonshot\.(cn|ai)|kimi\.com)$/,
    { forces: 'alone', wantsThoughts: true, ownTemperature: true, plainSchemas: true },
  ],
  [/\.bigmodel\.cn$|\.z\.ai$/, { forces: 'never' }],
  [/\.(volces|bytepluses)\.com$/, { needsLimit: true }],
  [/(^|\.)openrouter\.ai$/, { namesPictures: true }],
]

export function waysOf(baseURL: string): ServiceWays {
  const host = URL.canParse(baseURL.trim()) ? new URL(baseURL.trim()).hostname : ''
  return ways.find(([hosts]) => hosts.test(host))?.[1] ?? {}
}
