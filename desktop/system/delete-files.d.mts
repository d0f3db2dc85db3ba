/**
 * Types for the functions of `delete-files.mjs`, which is plain JavaScript.
 */
export function deleteFile(path: string): void
export function deleteTree(path: string): void
