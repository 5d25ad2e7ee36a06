/*
 * Keeps an element inside the window and lets content deep within ask for another check. The
 * wrapper counts the requests and passes the count on among the values whose change calls for a
 * check. Wrapped components reach the counter through the context, from an effect, when their new
 * size is already in the page.
 */
import { type ComponentType, createContext, useContext, useEffect, useReducer, useRef } from 'react'
import { useMergedRefs } from '@/core/hooks/refs'
import { ScreenBoundaries, type ScreenBoundariesProps } from '../dialog/screen-boundaries'

const StayOnScreenContext = createContext({ onDidUpdate: () => {} })

/** Moves itself back into the window when it would lie partly outside. */
export function StayOnScreen({ margin = 16, style, ref, updateOnChanges = [], ...rest }: ScreenBoundariesProps) {
  const element = useRef<HTMLElement>(null)
  const [updates, onDidUpdate] = useReducer((count: number) => count + 1, 0)
  // Stays the same object, so a new count does not draw the consumers of the context again.
  const context = useRef({ onDidUpdate }).current
  return (
    <StayOnScreenContext value={context}>
      <ScreenBoundaries
        {...rest}
        margin={margin}
        nodeRef={element}
        ref={useMergedRefs(element, ref)}
        shiftBy="offset"
        updateOnChanges={[...updateOnChanges, updates]}
        style={{ ...style, position: 'relative' }}
      />
    </StayOnScreenContext>
  )
}

/** For content whose size depends on these props, or on any: the place is checked again when they change. */
StayOnScreen.reflowsOnPropsChange =
  (names?: readonly string[]) =>
  <Props extends object>(Component: ComponentType<Props>) =>
    function Reflowing(props: Props) {
      const { onDidUpdate } = useContext(StayOnScreenContext)
      const last = useRef(props)
      useEffect(() => {
        const before = last.current
        last.current = props
        // True on mounting and after drawings that brought no new props object.
        if (before === props) return
        const hasChanged = (name: string) => before[name as keyof Props] !== props[name as keyof Props]
        if (!names || names.some(hasChanged)) onDidUpdate()
      })
      return <Component {...props} />
    }
