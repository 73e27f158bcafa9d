import { lazy, Suspense, useRef, useState, type ChangeEvent } from 'react'
import { ATTACH_BUTTON, MEMBER_FILE_ACCEPT } from './attach-options.ts'
import { ComposerButton } from './composer-button.tsx'

// The composer is on the first screen; the menu and its positioning code need not be.
const AttachMenu = lazy(async () => ({ default: (await import('./attach-menu.tsx')).AttachMenu }))

interface AttachButtonProps {
  menuPlacement: 'above' | 'below'
  onFiles: (files: File[]) => void
}

export function AttachButton({ menuPlacement, onFiles }: AttachButtonProps) {
  const [wasPressed, setPressed] = useState(false)
  const picker = useRef<HTMLInputElement>(null)

  function openPicker(accept: string) {
    picker.current!.accept = accept
    picker.current!.click()
  }
  function takeFiles({ currentTarget: input }: ChangeEvent<HTMLInputElement>) {
    onFiles([...(input.files ?? [])])
    // Otherwise choosing the same file again would be no change.
    input.value = ''
  }

  const button = <ComposerButton {...ATTACH_BUTTON} aria-haspopup="menu" onClick={() => setPressed(true)} />
  return (
    <>
      <Suspense fallback={button}>
        {wasPressed ? <AttachMenu side={menuPlacement === 'above' ? 'top' : 'bottom'} onChoose={openPicker} /> : button}
      </Suspense>
      <input ref={picker} type="file" multiple hidden accept={MEMBER_FILE_ACCEPT} onChange={takeFiles} />
    </>
  )
}
