/**
 * Tries each name in every folder, PATH by default, before the next name; absolute names skip the
 * folders, and null means nothing runnable suited.
 */
export function findProgram(names: string[], folders?: string[], suits?: (path: string) => boolean): string | null
