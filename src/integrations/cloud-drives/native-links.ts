const NATIVE_LINKS: Readonly<Record<string, string>> = {
  uwp: 'quillorypdf:openDocument=',
  apple: 'com.quillory.quillorypdf://open/documents/',
}

/** Opens a document in the native application that sent its user here; nothing for other platforms. */
export function nativeAppLink(platform: string | null, documentId: string): string | undefined {
  const link = NATIVE_LINKS[platform?.toLowerCase() ?? '']
  return link && link + encodeURIComponent(documentId)
}
