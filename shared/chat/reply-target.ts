/** The answer that a request fills. */
export interface ReplyTarget {
  convId: string
  /** The assistant message. */
  msgId: string
  variantId: string
}
