export { setup } from './setup'

/** What a second process of the program does, in place of starting: it puts a new version in. */
export async function runApplyMode(orderFile: string): Promise<number> {
  return (await import('./install/apply')).applyOrder(orderFile)
}
