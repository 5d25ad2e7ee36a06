/** Whoever looks over a shoulder, or at a picture of the screen, must not learn them. */
const SECRET = /token|secret|password/i

const toText = (value: unknown): string =>
  JSON.stringify(value, (key, inner) => (inner && SECRET.test(key) ? '(hidden)' : inner)) ?? String(value)

const byteLength = (text: string) => new TextEncoder().encode(text).length

const PREVIEW = 128

/** What a part of the state holds, the largest first */
export function measureEntries(node: unknown) {
  if (typeof node !== 'object' || node === null) return []
  return Object.entries(node)
    .map(([key, value]) => {
      const text = value && SECRET.test(key) ? '(hidden)' : toText(value)
      return { key, size: byteLength(text), preview: text.slice(0, PREVIEW) }
    })
    .sort((one, other) => other.size - one.size)
}
