/**
 * Gives TypeScript the types of the plain JavaScript browser search.
 */
export const noBrowser: string
export function findBrowser(): string | null
