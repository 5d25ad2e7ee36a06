const WORDS = [
  ...['one', 'two', 'three', 'four', 'five', 'six', 'seven'],
  ...['eight', 'nine', 'ten', 'eleven', 'twelve', 'thirteen'],
]

/** The numbers from 1 to 13, each with its word */
export const SAMPLE_OPTIONS = WORDS.map((label, index) => ({ value: index + 1, label }))

export const sampleLabel = (value: number): string | undefined => WORDS[value - 1]
