const startsWith =
  (...bytes: number[]) =>
  (first: Buffer) =>
    bytes.every((byte, index) => first[index] === byte)

const TYPES = {
  // Some programs write a few bytes before it.
  'application/pdf': (first: Buffer) => first.subarray(0, 1024).includes('%PDF-'),
  'image/png': startsWith(0x89, 0x50, 0x4e, 0x47),
  'image/jpeg': startsWith(0xff, 0xd8, 0xff),
  'image/gif': startsWith(0x47, 0x49, 0x46, 0x38),
  'image/bmp': startsWith(0x42, 0x4d),
  'image/webp': (first: Buffer) =>
    first.toString('latin1', 0, 4) === 'RIFF' && first.toString('latin1', 8, 12) === 'WEBP',
}

export type FileType = keyof typeof TYPES

/** What the bytes say, whatever the sender claims: a page that calls itself a picture must never be shown as one. */
export function findFileType(first: Buffer): FileType | undefined {
  const types = Object.entries(TYPES) as [FileType, (first: Buffer) => boolean][]
  return types.find(([, isIt]) => isIt(first))?.[0]
}

export const isPicture = (type: string) => type.startsWith('image/')
