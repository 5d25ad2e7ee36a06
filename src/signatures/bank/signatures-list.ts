import { memoizeLast } from '@/core/async/calls'
import type { RootState } from '@/core/store/root-state'
import { getSignatures, type Signature } from '@/sync/signatures'

const newestFirst = memoizeLast((signatures: ReturnType<typeof getSignatures>): readonly Signature[] =>
  Object.values(signatures).toSorted((a, b) => b.createdAt - a.createdAt),
)

export const selectSignatures = (state: RootState): readonly Signature[] => newestFirst(getSignatures(state))
