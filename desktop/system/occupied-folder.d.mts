/**
 * Holds a local socket named after the folder's real path until the process ends; `isOccupied`
 * asks those sockets for the folder's key.
 */
export function occupy(folder: string): Promise<void>
export function isOccupied(folder: string): Promise<boolean>
