import { messageOf } from '../../../shared/basics/values'

/** Whoever gave the clips knows them by their keys: a failure says which one it was. */
export async function ofClip<Result>(key: string, work: Promise<Result>): Promise<Result> {
  try {
    return await work
  } catch (error) {
    throw new Error(`${key}: ${messageOf(error)}`)
  }
}
