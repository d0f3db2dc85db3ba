/** A refusal whose message is for the user and the model alike. Nothing has been changed. */
export class MemoryError extends Error {}

/** There is no room for the change. When the user has made some, it can be tried again. */
export class MemoryFullError extends MemoryError {}
