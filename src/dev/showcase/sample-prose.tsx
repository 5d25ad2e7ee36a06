/**
 * Supplies a short story, one sentence per line, as filler for areas that scroll. The text is
 * split at line breaks, so each line of the literal becomes an entry: indenting a line would put
 * spaces into its sentence, and a break at the end would add an empty one.
 */
const SENTENCES = `The surveyor arrived before the ferry did.
She set her tripod on the quay and waited for the fog to lift.
By nine the warehouses had edges again.
She began with the corner stone, as she always did.
Forty metres of brick, then a door that nobody had drawn.
She drew it.
The harbour master came down to ask what she was measuring.
Everything that doesn't move, she said.
He looked at the water and laughed.
At noon she ate bread on the steps and counted the windows.
The old plan had eleven; the wall had twelve.
One of them had been painted on.
She wrote that down too.
In the afternoon the tide took the lowest step away.
She moved her tripod and started that line again.
A boy held the other end of the tape and never let it sag.
He wanted to know where the lines went afterwards.
Into a drawer, she told him, until somebody needs a door.
Then they are the most important lines in the town.
He held the tape a little tighter.
The last measure of the day was the width of the sky between two roofs.
It was no use to anybody, and she kept it.
When the lamps came on she rolled up the plan.
It was heavier than in the morning.
The ferry took her back across the dark water.
Behind her the town stood exactly where she had put it.`.split('\n')

/** Enough text to scroll. */
export function SampleProseExtract() {
  // Returns a bare array without a wrapper, so size and scrolling are up to the parent. The
  // sentence itself is the key, so no line may occur twice.
  return SENTENCES.map((sentence) => (
    <span key={sentence}>
      {sentence}
      <br />
    </span>
  ))
}
