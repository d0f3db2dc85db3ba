/** Runs in a page that is to become a Word file. A script of its own, so that it isn't made before somebody needs it. */
export const pageScript = async () => (await import('./in-page/index?bundle')).default
