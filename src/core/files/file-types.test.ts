import { expect, it } from 'vitest'
import {
  appendFileNameSuffix,
  extensionForMimeType,
  FILE_EXTENSIONS,
  findFileType,
  getFileExtension,
  isImageMimeType,
  mimeTypeForExtension,
  PDF_AND_IMAGE_ACCEPT,
  PDF_MIME_TYPE,
  replaceFileExtension,
  stripKnownExtension,
} from './file-types'

it('finds types and extensions', () => {
  expect(FILE_EXTENSIONS).toHaveLength(17)
  expect(PDF_AND_IMAGE_ACCEPT.split(',')).toHaveLength(8)
  expect(['application/pdf', 'image/jpeg', 'image/tiff', 'a/b'].map(extensionForMimeType)).toEqual([
    'pdf',
    'jpg',
    'tif',
    undefined,
  ])
  expect([mimeTypeForExtension('pdfa'), mimeTypeForExtension('constructor')]).toEqual(['application/pdf', undefined])
  expect(['image/gif', 'image/svg+xml', 'IMAGE/PNG'].map(isImageMimeType)).toEqual([true, false, false])
})

it('takes names apart', () => {
  expect(['archive.tar.GZ', 'name', 'name.'].map(getFileExtension)).toEqual(['gz', '', ''])
  expect(['photo.JPEG', 'data.xyz', 'a.b.pdf'].map(stripKnownExtension)).toEqual(['photo', 'data.xyz', 'a.b'])
  expect([
    appendFileNameSuffix('Report.pdf', 'compressed'),
    appendFileNameSuffix('SCAN.PDF', 'flattened'),
    appendFileNameSuffix('Plan', 'numbered'),
  ]).toEqual(['Report-compressed.pdf', 'SCAN-flattened.PDF', 'Plan-numbered'])
})

it.each([
  ['Plan.final.PDF', { extension: 'pdf' }, 'Plan.final.pdf'],
  ['Scan', { extension: 'pdfa' }, 'Scan.pdf'],
  ['Plan rev 2.1-a', { extension: 'pdf' }, 'Plan rev 2.1-a.pdf'],
  ['scan.tiff', { mimeType: 'image/tiff' }, 'scan.tif'],
  ['scan.tiff', { mimeType: 'image/webp' }, 'scan.tiff'],
  ['scan.tiff', { extension: undefined, mimeType: 'image/png' }, 'scan.tiff'],
])('renames %s with %j', (name, options, renamed) => expect(replaceFileExtension(name, options)).toBe(renamed))

it.each([
  ['scan', '', 'rubbish\n%PDF-1.4', PDF_MIME_TYPE],
  ['photo.pdf', 'application/pdf', '\x89PNG\r\n', 'image/png'],
  ['empty.PDF', '', '', PDF_MIME_TYPE],
  ['notes', '', 'Hello', ''],
])('%s of type "%s" is told by its content, then by its name', async (name, type, content, expected) => {
  const bytes = Uint8Array.from(content, (letter) => letter.charCodeAt(0))
  expect(await findFileType(new File([bytes], name, { type }))).toBe(expected)
})
