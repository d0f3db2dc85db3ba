/**
 * Follows the chain of causes to a native file that failed to load, and explains it; null
 * elsewhere than on Windows.
 */
export function refusedFile(error: unknown): string | null
