import { createHash } from 'node:crypto'
import { beforeAll, describe, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { drawPageRegion } from './drawing'
import { loadNodeEngine } from './node-engine'
import { PDF } from './objects/library'
import type { EnginePage } from './page'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

const bytesOf = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0))
const textOf = (bytes: Uint8Array) => String.fromCharCode(...bytes)
const md5 = (...parts: Uint8Array[]) => Uint8Array.from(createHash('md5').update(Buffer.concat(parts)).digest())

function rc4(key: Uint8Array, data: Uint8Array): Uint8Array {
  const box = Uint8Array.from({ length: 256 }, (_, index) => index)
  const at = (index: number) => box[index & 255] ?? 0
  const swap = (i: number, j: number) => {
    const kept = at(i)
    box[i & 255] = at(j)
    box[j & 255] = kept
  }
  let j = 0
  for (let i = 0; i < 256; i++) {
    j = (j + at(i) + (key[i % key.length] ?? 0)) & 255
    swap(i, j)
  }
  j = 0
  return data.map((byte, index) => {
    j = (j + at(index + 1)) & 255
    swap(index + 1, j)
    return byte ^ at(at(index + 1) + at(j))
  })
}

const PADDING = Uint8Array.from(
  '28bf4e5e4e758a4164004e56fffa01082e2e00b6d0683e802f0ca9fe6453697a'.match(/../g) ?? [],
  (pair) => Number.parseInt(pair, 16),
)
const hex = (bytes: Uint8Array) => `<${[...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('')}>`

/** A file in the oldest encryption, which opens without a password. */
function oldEncrypted(): Uint8Array<ArrayBuffer> {
  const id = bytesOf('0123456789abcdef')
  const owner = rc4(md5(PADDING).subarray(0, 5), PADDING)
  const key = md5(PADDING, owner, Uint8Array.of(0xfc, 0xff, 0xff, 0xff), id).subarray(0, 5)
  const seal = (number: number, text: string) => {
    const objectKey = md5(key, Uint8Array.of(number & 255, (number >> 8) & 255, number >> 16, 0, 0)).subarray(0, 10)
    return textOf(rc4(objectKey, bytesOf(text)))
  }
  const encrypt = `<</Filter/Standard/V 1/R 2/P -4/O${hex(owner)}/U${hex(rc4(key, PADDING))}>>`
  const file = samplePdf([{ content: seal(100_001, '1 0 0 rg 0 0 20 20 re f') }], {
    catalog: '/Note 1000 0 R',
    objects: { 1000: `<</Text ${hex(bytesOf(seal(1000, 'secret')))}>>`, 1001: encrypt },
  })
  return bytesOf(textOf(file).replace('/Root 1 0 R', `/Root 1 0 R/Encrypt 1001 0 R/ID[${hex(id)}${hex(id)}]`))
}

async function protect(userPassword: string): Promise<Uint8Array> {
  const pdf = await PDF.load(samplePdf([{ content: '1 0 0 rg 0 0 20 20 re f' }], { catalog: '/Note<</Text(secret)>>' }))
  pdf.setProtection({ userPassword, ownerPassword: 'owner' })
  return pdf.save()
}

/** Some programs write the permissions as a number without a sign. */
const withUnsignedPermissions = async () =>
  // An entry that says nothing makes room, so that everything keeps its place in the file.
  bytesOf(
    textOf(await protect(''))
      .replace('/P -4', '/P 4294967292')
      .replace('/AuthEvent /DocOpen', ' '.repeat(11)),
  )

const isRed = (page: EnginePage) =>
  drawPageRegion(
    page,
    { zoom: 1, rotation: 0, left: 5, top: 290, width: 1, height: 1 },
    {},
    ([r, g]) => r === 255 && !g,
  )

describe('an encrypted file', () => {
  it.each([
    ['old', async () => oldEncrypted()],
    ['new', () => protect('')],
    ['oddly counted', withUnsignedPermissions],
  ])('with %s encryption and no password opens, changes and stays encrypted', async (_name, make) => {
    const document = await EngineDocument.open(await make())
    expect(isRed(document.page(0))).toBe(true)
    document.objects.catalog.set('Added', 'hidden words')
    document.page(0).addContent('0 0 1 rg 50 50 20 20 re f')
    for (const mode of ['full', 'append'] as const) {
      const saved = document.save(mode)
      expect(textOf(saved)).not.toContain('hidden words')
      const again = await EngineDocument.open(saved)
      expect(again.objects.pdf.isEncrypted).toBe(true)
      expect(again.objects.catalog.dictionary('Note')?.text('Text')).toBe('secret')
      expect(again.objects.catalog.text('Added')).toBe('hidden words')
      expect(isRed(again.page(0))).toBe(true)
    }
  })

  it('has copies that are protected like itself', async () => {
    const source = await EngineDocument.open(await protect(''))
    const copy = await EngineDocument.create()
    copy.insertPages(0, source.pages)
    copy.takeProperties(source)
    expect(isRed(copy.page(0))).toBe(true)
    const saved = copy.save()
    expect(textOf(saved)).not.toContain('secret')
    const again = await EngineDocument.open(saved)
    expect(again.objects.pdf.isEncrypted).toBe(true)
    expect(again.objects.catalog.dictionary('Note')?.text('Text')).toBe('secret')
    expect(isRed(again.page(0))).toBe(true)
  })

  it('with a password says so', async () => {
    await expect(EngineDocument.open(await protect('user'))).rejects.toThrow('passwordRequired')
  })
})
