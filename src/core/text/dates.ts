/** "Dec 24, 2026", as the user's country writes it */
export const DAY = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium' })

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']
const twoDigits = (number: number) => String(number).padStart(2, '0')

const DATE_PARTS: Readonly<Record<string, (date: Date) => string>> = {
  YYYY: (date) => String(date.getFullYear()),
  MMM: (date) => MONTHS[date.getMonth()] ?? '',
  MM: (date) => twoDigits(date.getMonth() + 1),
  DD: (date) => twoDigits(date.getDate()),
  HH: (date) => twoDigits(date.getHours()),
  hh: (date) => twoDigits(date.getHours() % 12 || 12),
  mm: (date) => twoDigits(date.getMinutes()),
  ss: (date) => twoDigits(date.getSeconds()),
  A: (date) => (date.getHours() < 12 ? 'AM' : 'PM'),
}
const DATE_PART = /YYYY|MMM|MM|DD|HH|hh|mm|ss|\bA\b/g
export const USUAL_DATE = 'MM/DD/YYYY'

/** What names no part of a date is no format. */
export function formatDate(date: Date, format: string): string {
  const known = format.search(DATE_PART) >= 0 ? format : USUAL_DATE
  return known.replace(DATE_PART, (part) => DATE_PARTS[part]?.(date) ?? part)
}
