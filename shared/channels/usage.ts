/*
 * Types the usage channels: `getUsage` answers with `UsageStats`, while `onUsage` brings a single
 * `UsageRecord`, not new totals.
 */
import type { UsageRecord, UsageStats } from '../chat/usage'
import { ask, tell } from './row'

export const usageRequests = {
  getUsage: ask<[], UsageStats>('usage:get'),
  clearUsage: ask<[], boolean>('usage:clear'),
  exportUsage: ask<[], boolean>('usage:export'),
}

export const usageNews = {
  onUsage: tell<UsageRecord>('usage:record'),
}
