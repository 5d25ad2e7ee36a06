/** Left, top, width and height of the pages, in a picture of 28 by 18 */
const PAGES = {
  single: [[9, 1, 10, 16]],
  double: [
    [4, 2, 9, 14],
    [15, 2, 9, 14],
  ],
  cover: [
    [15, 0, 6, 8],
    [7, 10, 6, 8],
    [15, 10, 6, 8],
  ],
  grid: [0, 1, 2].flatMap((column) => [
    [4 + column * 7, 0, 6, 8],
    [4 + column * 7, 10, 6, 8],
  ]),
} as const

/** How pages lie beside each other */
export const LayoutPicture = ({ name }: { readonly name: keyof typeof PAGES }) => (
  <svg aria-hidden viewBox="0 0 28 18" width={28} height={18} className="fill-current">
    {PAGES[name].map(([x, y, width, height]) => (
      <rect key={`${x} ${y}`} {...{ x, y, width, height }} rx={1} />
    ))}
  </svg>
)
