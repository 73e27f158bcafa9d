/*
 * Checks in a real DOM which pastes and drops a composer takes, by dispatching synthetic events
 * that bubble to its listeners on the window. Each case looks at two things together: how often
 * the files were handed over, and whether the browser's own handling was prevented.
 */
import { render } from '@zenqo/ui/testing/render.ts'
import { useRef } from 'react'
import { expect, test, vi } from 'vitest'
import { useWindowFileDrop } from './use-window-file-drop.ts'

function Composer({ onFiles }: { onFiles: (files: File[]) => void }) {
  const field = useRef<HTMLTextAreaElement>(null)
  useWindowFileDrop(onFiles, field)
  return <textarea ref={field} aria-label="Composer" />
}

test.each([
  ['in the composer, although another one was shown later', '[aria-label=Composer]', '', 'image.png', true],
  ['outside any field', 'button', '', 'image.png', true],
  ['in the text of a mail', '[contenteditable] p', '', 'image.png', false],
  ['in the composer with the cells that it shows', '[aria-label=Composer]', 'Bergen\t4', 'image.png', false],
  ['in the composer as a copied file with its name', '[aria-label=Composer]', 'plan.png', 'plan.png', true],
])('a picture pasted %s', (_, place, text, name, isTaken) => {
  // Both composers share this mock, so a count of 1 also proves that a paste isn't taken twice.
  const onFiles = vi.fn()
  // The second composer mounts last and so owns files from outside any field. `querySelector`
  // finds the first one, whose own field must still take a paste.
  render(
    <>
      <Composer onFiles={onFiles} />
      <Composer onFiles={onFiles} />
      <button />
      <div contentEditable suppressContentEditableWarning>
        <p>Hi</p>
      </div>
    </>,
  )
  const clipboardData = new DataTransfer()
  // Without text the clipboard has no text entry at all, as with a plain screenshot.
  if (text) clipboardData.setData('text/plain', text)
  clipboardData.items.add(new File(['picture'], name, { type: 'image/png' }))
  // `defaultPrevented` can only turn true on a cancelable event, and the window hears it only if
  // it bubbles.
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  document.querySelector(place)!.dispatchEvent(paste)
  expect([onFiles.mock.calls.length, paste.defaultPrevented]).toEqual(isTaken ? [1, true] : [0, false])
})

test.each([
  ['anywhere is taken', 'button', 1],
  ['on a mail is not, and does not open', '[data-compose-layout] p', 0],
])('a file that is dropped %s', (_, place, takenCount) => {
  const onFiles = vi.fn()
  render(
    <>
      <Composer onFiles={onFiles} />
      <button />
      <section data-compose-layout="docked">
        <p>Hi</p>
      </section>
    </>,
  )
  const dataTransfer = new DataTransfer()
  dataTransfer.items.add(new File(['text'], 'plan.txt'))
  const drop = new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true })
  document.querySelector(place)!.dispatchEvent(drop)
  // The drop is prevented in both cases. On a mail that merely stops the browser from opening the
  // file, and no composer gets it.
  expect([onFiles.mock.calls.length, drop.defaultPrevented]).toEqual([takenCount, true])
})
