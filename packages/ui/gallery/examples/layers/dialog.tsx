/*
 * Shows dialogs that open from their own triggers and keep their own open state, so the examples
 * need no React state.
 */
import { Button } from '../../../src/buttons/button.tsx'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '../../../src/layers/dialog.tsx'
import { Row } from '../../layout.tsx'

/**
 * Each text is also its React key, and the number from 1 to 30 keeps the keys distinct.
 */
const PARAGRAPHS = Array.from({ length: 30 }, (_, index) => `Paragraph ${index + 1} of a text that needs to scroll.`)

/**
 * Both footer buttons are wrapped in DialogClose, so Delete, like Cancel, does no more than close.
 * The gallery test finds the trigger by its exact name "Delete group", so a new label has to be
 * changed there too.
 */
export const Confirmation = () => (
  <Dialog>
    <DialogTrigger asChild>
      <Button variant="secondary">Delete group</Button>
    </DialogTrigger>
    <DialogContent className="max-w-md">
      <DialogHeader>
        <DialogTitle>Delete the group “Investors”?</DialogTitle>
        <DialogDescription>Its 14 people stay in your network.</DialogDescription>
      </DialogHeader>
      <DialogFooter>
        <DialogClose asChild>
          <Button variant="tertiary" shape="form">
            Cancel
          </Button>
        </DialogClose>
        <DialogClose asChild>
          <Button variant="danger" shape="form">
            Delete
          </Button>
        </DialogClose>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)

/**
 * The second dialog has no button inside to close it, which is why its title names the Escape key.
 */
export const LongAndWithoutCloseButton = () => (
  <Row>
    <Dialog>
      <DialogTrigger asChild>
        <Button variant="secondary">Long text</Button>
      </DialogTrigger>
      <DialogContent>
        <DialogTitle>Terms</DialogTitle>
        {PARAGRAPHS.map(text => (
          <p key={text} className="type-secondary text-ink-2">
            {text}
          </p>
        ))}
      </DialogContent>
    </Dialog>
    <Dialog>
      <DialogTrigger asChild>
        <Button variant="secondary">Without close button</Button>
      </DialogTrigger>
      <DialogContent hideCloseButton>
        <DialogTitle>Escape closes this</DialogTitle>
      </DialogContent>
    </Dialog>
  </Row>
)
