import { expect, test } from 'vitest'
import { mergeTexts } from './merge-texts'

test.each([
  ['nobody else wrote', 'Door 80', 'Door 90', 'Door 80', 'Door 90', []],
  ['I wrote nothing', 'Door 80', 'Door 80', 'Door 90', 'Door 90', []],
  ['each changed other words', 'Door 80 left', 'Door 90 left', 'Door 80 right', 'Door 90 right', []],
  ['both added at the end', 'Ask Ann', 'Ask Ann today', 'Ask Ann about it', 'Ask Ann about it today', []],
  ['I take back my last word, they went on', 'Ask Ann today', 'Ask Ann', 'Ask Ann today or Ben', 'Ask Ann or Ben', []],
  ['I change the last word, they went on', 'Ask Ann', 'Ask Ben', 'Ask Ann today', 'Ask Ben today', []],
  ['both began', '', 'Mine', 'Theirs', 'Theirs Mine', []],
  ['both changed the same word', 'Door 80', 'Door 90', 'Door 100', 'Door 90', ['100']],
  ['mine deletes what they changed', 'One two three', 'One three', 'One 2 three', 'One three', ['2']],
  ['mine is among theirs already', '', 'Mine', 'Theirs Mine', 'Theirs Mine', []],
  ['they went on from mine', 'Door 80', 'Door 90', 'Door 90 left', 'Door 90 left', []],
  ['I take back my last word, they wrote before it', 'Plan east', 'Plan', 'Plan west east', 'Plan west', []],
  ['I take back my last word, they wrote a line', 'a b', 'a', 'a\nc b', 'a\nc', []],
  ['both take back their own', 'Plan east side west', 'Plan west', 'Plan east side', 'Plan', []],
  ['they end a sentence where I go on', 'Plan', 'Plan east', 'Plan, too', 'Plan, too east', []],
  ['I go on where they end a sentence', 'Plan', 'Plan, too', 'Plan east', 'Plan east, too', []],
  ['I write all anew, they added a word', 'Plan east', 'Site', 'Plan west east', 'Site', ['west']],
  ['they take away the room behind which I go on', 'Old plan ', 'Old plan east', 'Older plan', 'Older plan east', []],
  ['I write all anew, they go on in a new line', 'Plan\n', 'Site', 'Plan\neast', 'Site\neast', []],
  ['a line each', 'a\nb\nc', 'a!\nb\nc', 'a\nb\nc?', 'a!\nb\nc?', []],
  ['I take back my line, they wrote one like it', 'To do\nA 1\nB 1', 'To do\nA 1', 'To do\nB 1\nC 1', 'To do\nC 1', []],
  ['I add a line, they change those before it', 'A 2\nB 2', 'A 2\nB 2\nC 2', 'A 1\nB 1', 'A 1\nB 1\nC 2', []],
  ['they went on in the line that I added', 'To do:', 'To do:\nAnn', 'To do:\nAnn 1', 'To do:\nAnn 1', []],
  ['a writing without room between words', '床を張る', '床板を張る', '床を塗る', '床板を塗る', []],
])('%s', (_, base, mine, theirs, text, lost) => {
  expect(mergeTexts(base, mine, theirs)).toEqual({ text, lost })
})
