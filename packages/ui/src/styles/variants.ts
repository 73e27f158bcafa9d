import { cn } from './class-names.ts'

type Axes = Record<string, Record<string, string>>
type Choice<A extends Axes> = { [Axis in keyof A]?: keyof A[Axis] | null | undefined }

/** The look of a control: what every instance has, and named variants on each axis. */
interface VariantTable<A extends Axes> {
  readonly base: string
  readonly axes: A
  readonly defaults: NoInfer<{ [Axis in keyof A]: keyof A[Axis] }>
  /** Classes for particular combinations. They apply after those of the axes. */
  readonly compounds?: readonly { readonly when: NoInfer<Choice<A>>; readonly classes: string }[]
}

/** The axes that a variants function takes, as properties of a component. */
export type VariantProps<V> = V extends (choice?: infer C) => string ? NonNullable<C> : never

/** Gives the class list for a choice on each axis; an axis without a choice takes its default. */
export function variants<A extends Axes>(table: VariantTable<A>): (choice?: Choice<A>) => string {
  return (choice = {}) => {
    const chosen = (axis: keyof A) => choice[axis] ?? table.defaults[axis]
    const matching = (table.compounds ?? []).filter(({ when }) =>
      Object.keys(when).every(axis => when[axis] === chosen(axis)),
    )
    return cn(
      table.base,
      Object.keys(table.axes).map(axis => table.axes[axis]?.[chosen(axis) as string]),
      matching.map(({ classes }) => classes),
    )
  }
}
