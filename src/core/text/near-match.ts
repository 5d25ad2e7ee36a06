import { toSearchText } from './search-text'

/** Mistakes that are forgiven for each letter typed */
const TOLERANCE = 0.33

/** Whether some stretch of the text becomes the query when so many letters are added, left out or exchanged */
function containsNearly(text: string, query: string, mistakes: number): boolean {
  // How many it takes to make each beginning of the query out of what ends at the present letter
  let costs = Array.from({ length: query.length + 1 }, (_, index) => index)
  for (const letter of text) {
    const next = [0]
    for (let index = 1; index <= query.length; index++) {
      const [left = 0, above = 0, before = 0] = [next[index - 1], costs[index], costs[index - 1]]
      next.push(Math.min(left + 1, above + 1, before + (query[index - 1] === letter ? 0 : 1)))
    }
    if ((next.at(-1) ?? 0) <= mistakes) return true
    costs = next
  }
  return false
}

/** Finds what somebody types, also with a letter too many or a wrong one. */
export function createNearMatcher(search: string): (text: string) => boolean {
  const query = toSearchText(search.trim())
  const mistakes = Math.floor(query.length * TOLERANCE)
  return (text) => {
    const letters = toSearchText(text)
    return letters.includes(query) || (mistakes > 0 && containsNearly(letters, query, mistakes))
  }
}
