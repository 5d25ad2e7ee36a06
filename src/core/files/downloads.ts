import { zipFiles } from './zip-files'

/** The browser must have begun to read an object URL before it is revoked, and Safari may ask the user first. */
const REVOKE_DELAY_MS = 60_000

export function downloadUrl(url: string, fileName: string) {
  const link = document.createElement('a')
  link.href = url
  link.download = fileName
  link.setAttribute('readonly', '')
  link.style.position = 'absolute'
  link.style.left = '-9999px'
  document.body.append(link)
  link.click()
  link.remove()
}

export function downloadBlob(blob: Blob | undefined | null, fileName?: string) {
  if (!blob) return
  const url = URL.createObjectURL(blob)
  downloadUrl(url, fileName || (blob instanceof File && blob.name) || 'New document')
  setTimeout(() => URL.revokeObjectURL(url), REVOKE_DELAY_MS)
}

/** "Plan.pdf" twice becomes "Plan.pdf" and "Plan (2).pdf", whatever the case: not every disk tells cases apart. */
function uniqueFileNames(names: readonly string[]): string[] {
  const given = new Set(names.map((name) => name.toLowerCase()))
  const taken = new Set<string>()
  return names.map((name) => {
    let unique = name
    const base = name.replace(/\.[^.]+$/, '')
    for (let i = 2; taken.has(unique.toLowerCase()); i++) {
      const numbered = `${base} (${i})${name.slice(base.length)}`
      if (!given.has(numbered.toLowerCase())) unique = numbered
    }
    taken.add(unique.toLowerCase())
    return unique
  })
}

/** All of them in one ZIP */
export async function packFiles(files: readonly File[], zipName: string): Promise<File> {
  const names = uniqueFileNames(files.map(({ name }) => name))
  const zip = await zipFiles(files.map((content, i) => ({ name: names[i] ?? content.name, content })))
  return new File([zip], zipName, { type: 'application/zip' })
}
