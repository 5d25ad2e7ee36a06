// Breaks good files at random, always in the same way for the same seed.

/** Whole numbers below a bound, the same row of them for the same seed. */
function randomNumbers(seed: number) {
  let state = seed * 0x9e3779b1
  return (below: number): number => {
    state = (state + 0x6d2b79f5) | 0
    let value = Math.imul(state ^ (state >>> 15), state | 1)
    value ^= value + Math.imul(value ^ (value >>> 7), value | 61)
    return ((value ^ (value >>> 14)) >>> 0) % below
  }
}

const without = (bytes: Uint8Array, start: number, end: number) =>
  Uint8Array.from([...bytes.subarray(0, start), ...bytes.subarray(end)])

/** One to four of: wrong bytes, other numbers (which makes circles and lies), missing and repeated parts, a lost end. */
export function damageFile(file: Uint8Array, seed: number): Uint8Array<ArrayBuffer> {
  const random = randomNumbers(seed)
  let bytes = Uint8Array.from(file)
  for (let times = 1 + random(4); times > 0 && bytes.length > 0; times--) {
    const at = random(bytes.length)
    const length = random(Math.min(2000, bytes.length - at) + 1)
    switch (random(6)) {
      case 0:
        for (let i = 0; i < 1 + random(10); i++) bytes[random(bytes.length)] = random(256)
        break
      case 1: {
        const digits = [...bytes.keys()].filter((index) => (bytes[index] ?? 0) >= 48 && (bytes[index] ?? 0) <= 57)
        for (let i = 0; i < 1 + random(10); i++) bytes[digits[random(digits.length)] ?? 0] = 48 + random(10)
        break
      }
      case 2:
        bytes = without(bytes, at, at + length)
        break
      case 3:
        bytes = Uint8Array.from([...bytes.subarray(0, at + length), ...bytes.subarray(at)])
        break
      case 4:
        bytes = bytes.slice(0, random(bytes.length))
        break
      default:
        bytes.copyWithin(at, random(bytes.length), random(bytes.length))
    }
  }
  return bytes
}
