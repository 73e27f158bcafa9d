import { useImperativeHandle, useLayoutEffect, useRef, type ComponentProps, type Ref } from 'react'

interface PlainTextareaProps extends Omit<ComponentProps<'textarea'>, 'value' | 'defaultValue' | 'ref'> {
  value: string
  ref?: Ref<HTMLTextAreaElement> | undefined
}

/**
 * A text area without a look. Given a `value`, React also replaces the element's text content at every key, after which
 * the browser matches the page's `:has()` rules again. On a full page that takes far longer than the key itself.
 */
export function PlainTextarea({ value, ref, ...attributes }: PlainTextareaProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  useImperativeHandle(ref, () => field.current!, [])
  useLayoutEffect(() => {
    // Writing the same text would move the caret to its end.
    if (field.current!.value !== value) field.current!.value = value
  })
  return <textarea ref={field} {...attributes} />
}
