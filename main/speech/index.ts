export { setup } from './setup'
export type { Transcriber } from './transcribe/transcriber'
