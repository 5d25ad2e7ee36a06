const CHUNK = 65_536

/** Collects a file. Large pieces, such as pictures, are copied once, at the end. */
export class ByteSink {
  private readonly parts: Uint8Array[] = []
  private buffer = new Uint8Array(CHUNK)
  /** What of the buffer is already among the parts, and what is filled. */
  private kept = 0
  private filled = 0
  position = 0

  private keep() {
    if (this.filled > this.kept) this.parts.push(this.buffer.subarray(this.kept, this.filled))
    this.kept = this.filled
  }

  private reserve(length: number) {
    if (this.filled + length <= this.buffer.length) return
    this.keep()
    this.buffer = new Uint8Array(Math.max(CHUNK, length))
    this.kept = 0
    this.filled = 0
  }

  writeBytes(bytes: Uint8Array) {
    if (bytes.length > CHUNK / 16) {
      this.keep()
      this.parts.push(bytes)
    } else {
      this.reserve(bytes.length)
      this.buffer.set(bytes, this.filled)
      this.filled += bytes.length
    }
    this.position += bytes.length
  }

  /** One byte a character. */
  writeAscii(text: string) {
    this.reserve(text.length)
    for (let i = 0; i < text.length; i++) this.buffer[this.filled++] = text.charCodeAt(i)
    this.position += text.length
  }

  bytes(): Uint8Array<ArrayBuffer> {
    this.keep()
    const joined = new Uint8Array(this.position)
    let position = 0
    for (const part of this.parts) {
      joined.set(part, position)
      position += part.length
    }
    return joined
  }
}
