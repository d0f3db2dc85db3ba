import { comparablePath } from '../shell/disk/folders'

/** By paths. Where letter case doesn't count on the disk, it doesn't here: what was written to `Run.sh` is what `run.sh` says. */
export class PlaceMap<T> extends Map<string, T> {
  override get(path: string): T | undefined {
    return super.get(comparablePath(path))
  }

  override has(path: string): boolean {
    return super.has(comparablePath(path))
  }

  override set(path: string, value: T): this {
    return super.set(comparablePath(path), value)
  }
}
