/*
 * Makes document records by arithmetic on their index, so two calls with the same count differ in
 * nothing but their times.
 */
import { HOUR_MS } from '@/core/values/numbers'
import type { DocumentRecord } from '@/documents/store/document-records'

// For tests and benchmarks

const WORDS = ['Plan', 'Lease', 'Minutes', 'Report', 'Tender', 'Permit', 'Schedule', 'Notes']

/** So many cloud documents of "me", a third of them shared, each with one or two of 200 tags */
export function makeDocuments(count: number): Record<string, DocumentRecord> {
  // Read once, so the gaps between documents are exact hours.
  const now = Date.now()
  const all = Array.from({ length: count }, (_, index): DocumentRecord => {
    // Indexes 0, 7, 14 and so on belong to the other owner.
    const isMine = index % 7 !== 0
    // The factor in the title scatters the numbers: of 10 documents, index 1 gets 9 and index 2
    // gets 8. Odd indexes have a second tag, as index 1 has Tag 1 and Tag 13; the two never
    // coincide, since that takes a multiple of 50.
    return {
      id: `document-${index}`,
      title: `${WORDS[index % WORDS.length]} ${(index * 7919) % count}`,
      isCloud: true,
      owner: isMine ? 'Mara Lind' : 'Tom Adler',
      ownerId: isMine ? 'me' : 'tom',
      role: isMine ? 'owner' : 'reader',
      userCount: index % 3 === 0 ? 3 : 1,
      usersSample: { tom: { id: 'tom', firstName: 'Tom', lastName: 'Adler' } },
      userSampleIds: ['tom'],
      tags: [`Tag ${index % 200}`, ...(index % 2 ? [`Tag ${(index * 13) % 200}`] : [])],
      createdAt: now - index * 7 * HOUR_MS,
      openedAt: now - ((index * 31) % count) * HOUR_MS,
      updatedAt: now - index * HOUR_MS,
      pageCount: (index % 40) + 1,
      fileSource: index % 11 === 0 ? { name: 'GoogleDrive' } : null,
    }
  })
  return Object.fromEntries(all.map((document) => [document.id, document]))
}
