/** An open folder that waits for sheets */
export const FolderDrawing = () => (
  <svg width={72} height={64} viewBox="0 0 72 64" fill="none" aria-hidden className="text-fore-300">
    <g stroke="currentColor" strokeWidth={1.5} strokeDasharray="3 2.5" className="fill-back-100">
      <rect x={16} y={6} width={22} height={30} rx={2} transform="rotate(-9 27 21)" />
      <rect x={35} y={5} width={22} height={30} rx={2} transform="rotate(8 46 20)" />
    </g>
    <g stroke="currentColor" strokeWidth={1.5} strokeLinecap="round">
      <path d="m21 17 9-1.5M22 21l11-1.8M42 15l10 1.4M41.5 19.4l8 1.1" />
    </g>
    <path
      d="M6 28c0-2 1.4-3 3-3h13l5 5h36c2 0 3.3 1.4 3 3.2l-4 23c-.3 1.8-1.5 2.8-3.2 2.8H12.5c-1.7 0-3-1-3.2-2.8L6 28Z"
      className="fill-back-100"
      stroke="currentColor"
      strokeWidth={1.5}
    />
    <path d="M36 38v12M30 44h12" className="stroke-primary-500" strokeWidth={2.5} strokeLinecap="round" />
  </svg>
)
