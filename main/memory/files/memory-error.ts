/** A refusal whose message is for the user and the model alike. Nothing has been changed. */
export class MemoryError extends Error {}
