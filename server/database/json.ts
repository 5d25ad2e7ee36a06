const BROKEN = /\0|[\uD800-\uDBFF](?![\uDC00-\uDFFF])|(?<![\uD800-\uDBFF])[\uDC00-\uDFFF]/g

/** Without zero characters and halves of letters, which the database refuses */
export const cleanText = (text: string): string => text.replace(BROKEN, '')

/** A letter that is written by its number, unless what stands before it is a written backslash */
const ESCAPED = /\\u(?:0000|d[89a-f]..)(?<=(?<!\\)(?:\\\\)*.{6})/g

/** The same for a record, with the names of its fields. JSON writes such letters, and no others that matter, by number. */
export const toJson = (value: unknown): string => JSON.stringify(value).replace(ESCAPED, '')
