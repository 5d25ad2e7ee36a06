/*
 * Checks that encrypted PDFs open, take changes and are still encrypted after a save, also when
 * their pages and properties go into a new document. The builders seal content either by hand with
 * RC4 or through the object library, and some splice an Encrypt entry into a sample file as text.
 * For that, files become strings and back with one character a byte, so binary data survives. The
 * keys depend on object numbers, so the numbers given for sealing must be those under which the
 * objects stand in the file.
 */
import { createHash } from 'node:crypto'
import { unzlibSync, zlibSync } from 'fflate'
import { beforeAll, describe, expect, it } from 'vitest'
import { joinBytes } from '@/core/values/bytes'
import { EngineDocument } from './document'
import { drawPageRegion } from './drawing'
import { loadNodeEngine } from './node-engine'
import { PDF, PdfStream } from './objects/library'
import type { SecurityHandler } from './objects/object-store'
import type { EnginePage } from './page'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

const bytesOf = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0))
const textOf = (bytes: Uint8Array) => String.fromCharCode(...bytes)
const md5 = (...parts: Uint8Array[]) => Uint8Array.from(createHash('md5').update(Buffer.concat(parts)).digest())

/**
 * Sealing and opening are the same operation, so one function serves both. The result is a new
 * array; the data handed in stays as it is.
 */
function rc4(key: Uint8Array, data: Uint8Array): Uint8Array {
  const box = Uint8Array.from({ length: 256 }, (_, index) => index)
  // The mask wraps the index, so callers may count past 255 and add two entries without care: 200
  // + 100 reads place 44.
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
  // The second phase counts from zero again but keeps the shuffled box. Its first index is 1,
  // hence index + 1, and the swap must come before the box is read for the output.
  j = 0
  return data.map((byte, index) => {
    j = (j + at(index + 1)) & 255
    swap(index + 1, j)
    return byte ^ at(at(index + 1) + at(j))
  })
}

/**
 * Fills up passwords that are too short. An empty password consists of nothing else, so these 32
 * bytes stand for both the owner's and the user's below.
 */
const PADDING = Uint8Array.from(
  '28bf4e5e4e758a4164004e56fffa01082e2e00b6d0683e802f0ca9fe6453697a'.match(/../g) ?? [],
  (pair) => Number.parseInt(pair, 16),
)
/**
 * Each byte needs two digits: 5 has to become 05, or all digits behind it would pair up wrongly.
 * Written like this, sealed bytes that happen to be brackets or backslashes need no escaping.
 */
const hex = (bytes: Uint8Array) => `<${[...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('')}>`

/**
 * PASSWORD_ENTRIES below were computed with these 16 bytes. With another ID they would no longer
 * fit their passwords.
 */
const ID = bytesOf('0123456789abcdef')

/**
 * A file in the oldest encryption, which opens without a password. Its keys are made of its ID, if it has one; some
 * programs fill them up with zeros.
 */
function oldEncrypted(
  id = ID,
  idEntry = `/ID[${hex(id)}${hex(id)}]`,
  version = '/V 1',
  zeros = 0,
): Uint8Array<ArrayBuffer> {
  const owner = rc4(md5(PADDING).subarray(0, 5), PADDING)
  // The four bytes in the middle are the permissions, -4 with the lowest byte first, and must
  // agree with /P in the dictionary below. An empty ID adds nothing to the hash, which is what a
  // file without an ID needs.
  const key = md5(PADDING, owner, Uint8Array.of(0xfc, 0xff, 0xff, 0xff), id).subarray(0, 5)
  const seal = (number: number, text: string) => {
    // Three bytes of the object number, lowest first, then two for generation 0. Object 100001
    // gives 161, 134, 1, 0, 0.
    const place = Uint8Array.of(number & 255, (number >> 8) & 255, number >> 16, 0, 0)
    // As long as the file's key and the five bytes of the place together, but at most 16. Without
    // zeros that is 5 + 5 = 10; with 11 zeros the key counts as 16 bytes long, and 21 is cut to
    // 16.
    const objectKey = md5(key, new Uint8Array(zeros), place).subarray(0, Math.min(16, 10 + zeros))
    return textOf(rc4(objectKey, bytesOf(text)))
  }
  const encrypt = `<</Filter/Standard${version}/R 2/P -4/O${hex(owner)}/U${hex(rc4(key, PADDING))}>>`
  // The packed stream is compressed first and sealed afterwards, as a reader undoes it in the
  // opposite order. The strings of the encryption dictionary itself stay unsealed, since the key
  // is derived from them.
  const file = samplePdf([{ content: seal(100_001, '1 0 0 rg 0 0 20 20 re f') }], {
    catalog: '/Note 1000 0 R',
    objects: {
      1000: `<</Text ${hex(bytesOf(seal(1000, 'secret')))}>>`,
      1001: encrypt,
      1002: ['/Filter/FlateDecode', seal(1002, textOf(zlibSync(bytesOf('packed'))))],
    },
  })
  return bytesOf(textOf(file).replace('/Root 1 0 R', `/Root 1 0 R/Encrypt 1001 0 R${idEntry}`))
}

/** The length of the keys is that of the filter, whatever else is said. */
const SHORT_KEYS = '/V 4/Length 128/CF<</StdCF<</CFM/V2/Length 5>>>>/StmF/StdCF/StrF/StdCF'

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

/** Made of the ID and the passwords "owner" and "user", or none. */
const PASSWORD_ENTRIES = {
  user: '/O<0ba3835f88f90388e74e54584125ce142be0de24c6b0d37746e075b891756671>/U<2631991ca1f681670aba5dedd81f812b00000000000000000000000000000000>',
  '': '/O<566fa873ee33c797cd3b904fdadf814afa34df9a38f6ed41b984e2c6da2aa6f5>/U<d1c2484f294b649affa168babbf12a5300000000000000000000000000000000>',
}

/** A file with an attachment, whose bytes stand there as they are given. */
function withAttachment(password: 'user' | '', filters: string, entries: string, data: string) {
  const cipher = '/V 4/R 4/Length 128/CF<</StdCF<</AuthEvent/EFOpen/CFM/AESV2/Length 16>>>>'
  const file = samplePdf([{ content: '1 0 0 rg 0 0 20 20 re f' }], {
    catalog: '/File 1000 0 R',
    objects: {
      1000: [`/Type/EmbeddedFile${entries}`, data],
      1001: `<</Filter/Standard/P -4${cipher}${filters}${PASSWORD_ENTRIES[password]}>>`,
    },
  })
  return bytesOf(textOf(file).replace('/Root 1 0 R', `/Root 1 0 R/Encrypt 1001 0 R/ID[${hex(ID)}${hex(ID)}]`))
}

/** Protects nothing but its attachment. */
async function sealedAttachment(password: 'user' | '', hasOwnFilter: boolean): Promise<Uint8Array<ArrayBuffer>> {
  // A first file with an empty attachment is loaded just to get a security handler that has
  // accepted the password. The final file has the same ID and password entries, so the same key
  // opens it.
  const template = withAttachment(password, '/StmF/StdCF/StrF/StdCF', '', '')
  const { securityHandler } = (await PDF.load(template, { credentials: password })).context.info
  // 1000 and 0 are the number and generation under which the attachment will stand. Without a
  // handler it would be empty, and the comparison in the test would fail.
  const data = textOf(securityHandler?.encryptStream(bytesOf(ATTACHMENT), 1000, 0) ?? new Uint8Array())
  const own = '/Filter[/Crypt]/DecodeParms[<</Type/CryptFilterDecodeParms/Name/StdCF>>]'
  // Strings and streams in general pass through Identity, which leaves them as they are. StdCF is
  // reached either by the stream's own Crypt filter or by EFF, the default for embedded files.
  return hasOwnFilter
    ? withAttachment(password, '/StmF/Identity/StrF/Identity', own, data)
    : withAttachment(password, '/StmF/Identity/StrF/Identity/EFF/StdCF', '', data)
}

/** Its filters stand in an object of their own, where not every program looks for them. */
async function withDistantFilters(): Promise<Uint8Array<ArrayBuffer>> {
  const make = (content: string, text: string) => {
    const file = samplePdf([{ content }], {
      catalog: '/Note 1000 0 R',
      objects: {
        1000: `<</Text ${hex(bytesOf(text))}>>`,
        1001: `<</Filter/Standard/P -4/V 4/R 4/Length 128/CF 1002 0 R/StmF/StdCF/StrF/StdCF${PASSWORD_ENTRIES['']}>>`,
        1002: '<</StdCF<</CFM/V2/Length 16>>>>',
      },
    })
    return bytesOf(textOf(file).replace('/Root 1 0 R', `/Root 1 0 R/Encrypt 1001 0 R/ID[${hex(ID)}${hex(ID)}]`))
  }
  // The first round has nothing sealed in it and merely yields the handler; the second puts the
  // sealed text into the same frame.
  const { securityHandler } = (await PDF.load(make('', ''))).context.info
  const seal = (text: string, number: number) =>
    textOf(securityHandler?.encryptStream(bytesOf(text), number, 0) ?? new Uint8Array())
  return make(seal('1 0 0 rg 0 0 20 20 re f', 100_001), seal('secret', 1000))
}

const ATTACHMENT = 'secret words '.repeat(20)

/** As a program reads it that asks for the password. */
async function readAttachment(file: Uint8Array, password: string): Promise<string> {
  const pdf = await PDF.load(file, { credentials: password })
  const { securityHandler } = pdf.context.info
  const ref = pdf.context.catalog.getDict().getRef('File')
  const stream = ref && pdf.getObject(ref)
  if (!securityHandler || !ref || !(stream instanceof PdfStream)) return ''
  // The file's default for streams is Identity, which would hand back the sealed bytes. A second
  // handler with StdCF as its default opens them, and it has to be given the password anew.
  const settings = { ...securityHandler.encryption, streamFilter: 'StdCF' }
  const handler: SecurityHandler = Reflect.construct(securityHandler.constructor, [settings, ID])
  handler.authenticateWithString(password)
  const data = handler.decryptStream(stream.data, ref.objectNumber, ref.generation)
  return textOf(stream.getName('Filter')?.value === 'FlateDecode' ? unzlibSync(data) : data)
}

/**
 * With a page 300 points high, the pixel lies about 10 points above the lower edge, inside the red
 * square of 20 by 20. Green is checked because white paper has full red, too: content that stayed
 * sealed would leave the pixel white.
 */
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
    ['old, nameless', async () => oldEncrypted(new Uint8Array(), '')],
    ['old, newly described', async () => oldEncrypted(ID, undefined, SHORT_KEYS)],
    ['old, newly described, oddly filled', async () => oldEncrypted(ID, undefined, SHORT_KEYS, 11)],
    ['new', () => protect('')],
    ['new, nameless', async () => bytesOf(textOf(await protect('')).replace(/\/ID\s*\[[^\]]*\]/, ''))],
    ['oddly counted', withUnsignedPermissions],
    ['scattered', withDistantFilters],
  ])('with %s encryption and no password opens, changes and stays encrypted', async (_name, make) => {
    const document = await EngineDocument.open(await make())
    expect(isRed(document.page(0))).toBe(true)
    document.objects.catalog.set('Added', 'hidden words')
    // The blue square begins at 50, 50 and so leaves the pixel that isRed looks at alone.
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
    // Has to follow insertPages, which sets up the transfer from the source; without one,
    // takeProperties does nothing.
    copy.takeProperties(source)
    expect(isRed(copy.page(0))).toBe(true)
    const saved = copy.save()
    expect(textOf(saved)).not.toContain('secret')
    const again = await EngineDocument.open(saved)
    expect(again.objects.pdf.isEncrypted).toBe(true)
    expect(again.objects.catalog.dictionary('Note')?.text('Text')).toBe('secret')
    expect(isRed(again.page(0))).toBe(true)
  })

  it.each([
    ['for all of them, with a password', 'user', false],
    ['of its own, with a password', 'user', true],
    ['for all of them', '', false],
    ['of its own', '', true],
  ] as const)(
    'keeps an attachment readable that alone is protected, by a filter %s',
    async (_, password, hasOwnFilter) => {
      const file = await sealedAttachment(password, hasOwnFilter)
      // Proves first that the built file is sound, so that a failure further down comes from
      // opening or saving.
      expect(await readAttachment(file, password)).toBe(ATTACHMENT)
      // Opens without a password even where there is one, because pages and strings are not
      // sealed.
      const document = await EngineDocument.open(file)
      // Set before takeProperties, since the copy is expected to have this entry as well.
      document.objects.catalog.set('Added', 'words')
      const copy = await EngineDocument.create()
      copy.insertPages(0, document.pages)
      copy.takeProperties(document)
      for (const saved of [document.save(), document.save('append'), copy.save()]) {
        expect(textOf(saved)).not.toContain(ATTACHMENT)
        expect(await readAttachment(saved, password)).toBe(ATTACHMENT)
        const again = await EngineDocument.open(saved)
        expect(again.objects.catalog.text('Added')).toBe('words')
        expect(isRed(again.page(0))).toBe(true)
        // Saves once more what was read back: the attachment has to outlast a second round, too.
        expect(await readAttachment(again.save(), password)).toBe(ATTACHMENT)
      }
    },
  )

  it('keeps open the one stream that its protection leaves out', async () => {
    // A Crypt filter without parameters means Identity, so this stream is exempt although StmF
    // seals the others.
    const file = withAttachment('', '/StmF/StdCF/StrF/StdCF', '/Filter[/Crypt]', ATTACHMENT)
    const document = await EngineDocument.open(file)
    expect(textOf(document.objects.catalog.dictionary('File')?.data() ?? new Uint8Array())).toBe(ATTACHMENT)
    expect(textOf(document.save())).toContain(ATTACHMENT)
  })

  it('with a password says so, also behind an open one', async () => {
    const locked = await protect('user')
    await expect(EngineDocument.open(locked)).rejects.toThrow('passwordRequired')
    const open = samplePdf([{}])
    // The last file in the joined bytes decides: a locked one behind an open one asks for its
    // password, while an open one behind a locked one opens with its single page.
    await expect(EngineDocument.open(joinBytes([open, locked]))).rejects.toThrow('passwordRequired')
    expect((await EngineDocument.open(joinBytes([locked, open]))).pageCount).toBe(1)
  })
})
