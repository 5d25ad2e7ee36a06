/** Gives a component more props, or other ones. Runs at every render and may call hooks, always the same ones. */
export type Enhancer<In, Out> = (props: In) => Out

/** `Props` with the fields of `Added`, which replace those of the same name. */
export type With<Props, Added> = keyof Props & keyof Added extends never
  ? Props & Added
  : Omit<Props, keyof Added> & Added

/** A value, or a function that makes it from the props. */
export type FromProps<Props, T> = T | ((props: Props) => T)

/** Adds fields. The type of a computed key is too wide for the compiler, so the cast stands here, once. */
export function withFields<Props, Added>(props: Props, added: Record<string, unknown>): With<Props, Added> {
  return { ...props, ...added } as With<Props, Added>
}
