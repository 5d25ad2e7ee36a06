/** Grows as it is written to. */
export class ByteSink {
  private buffer = new Uint8Array(65_536)
  position = 0

  private reserve(length: number) {
    if (this.position + length <= this.buffer.length) return
    const grown = new Uint8Array(Math.max(this.buffer.length * 2, this.position + length))
    grown.set(this.buffer.subarray(0, this.position))
    this.buffer = grown
  }

  writeBytes(bytes: Uint8Array) {
    this.reserve(bytes.length)
    this.buffer.set(bytes, this.position)
    this.position += bytes.length
  }

  /** One byte a character. */
  writeAscii(text: string) {
    this.reserve(text.length)
    for (let i = 0; i < text.length; i++) this.buffer[this.position++] = text.charCodeAt(i)
  }

  bytes(): Uint8Array<ArrayBuffer> {
    return this.buffer.slice(0, this.position)
  }
}
