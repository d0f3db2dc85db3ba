/**
 * A whole chat on a phone's screenshot, or a web page: made as small as other pictures, nobody could read it. Models look
 * at it piece by piece.
 */

interface Size {
  width: number
  height: number
}

const mostPixels = 8_000_000
/** With what it shares with the one before, a piece is no higher than a model looks at. */
const pieceHeight = 1500

export const isLong = ({ width, height }: Size) => height > 2048 && height > 3 * width

/** How small it is made. */
export const scaleOfLong = ({ width, height }: Size) => Math.min(1, Math.sqrt(mostPixels / (width * height)))

/** Of a picture that is made that small. */
export const piecesOfLong = (size: Size) => Math.ceil((size.height * scaleOfLong(size)) / pieceHeight)
