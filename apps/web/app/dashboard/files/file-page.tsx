import { notFound } from '../navigation/route-control.ts'

/** There are no files yet. */
export default function FilePage(): never {
  notFound()
}
