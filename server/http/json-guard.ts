/** Of numbers and texts. A list, or a field with its name, takes ten times as long to read: 0.3 s for them all. */
export const MOST_VALUES = 5_000_000
const FIELD = 10
/** What draws, stores and checks a value goes down into it. */
const MOST_LEVELS = 100

const [QUOTE, BACKSLASH, COMMA, COLON] = [0x22, 0x5c, 0x2c, 0x3a]
/** The same for lists and objects, but for one bit */
const [OPENS, CLOSES, BRACKET] = [0x5b, 0x5d, ~0x20]

/**
 * Looks at JSON as it comes in, and counts its values so far. There are too many of them when it can't be read without
 * keeping everybody else waiting.
 */
export function createJsonGuard(): (bytes: Uint8Array) => number {
  let [isText, isEscaped, values, levels] = [false, false, 0, 0]
  return (bytes) => {
    for (const byte of bytes) {
      if (isEscaped) isEscaped = false
      else if (byte === QUOTE) isText = !isText
      else if (isText) isEscaped = byte === BACKSLASH
      else if (byte === COMMA) values++
      else if (byte === COLON) values += FIELD
      else if ((byte & BRACKET) === OPENS) {
        values += FIELD
        levels++
        if (levels > MOST_LEVELS) values = Number.POSITIVE_INFINITY
      } else if ((byte & BRACKET) === CLOSES) levels--
    }
    return values
  }
}
