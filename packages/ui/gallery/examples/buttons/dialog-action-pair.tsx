/*
 * Shows the pair of dialog buttons ready, disabled and pending; the last two pass no labels of
 * their own.
 */
import { DialogActionPair } from '../../../src/buttons/dialog-action-pair.tsx'
import { Row } from '../../layout.tsx'

const ignore = () => {}

export const States = () => (
  <Row>
    <DialogActionPair cancelLabel="Discard note" confirmLabel="Save note" onCancel={ignore} onConfirm={ignore} />
    <DialogActionPair disabled onCancel={ignore} onConfirm={ignore} />
    <DialogActionPair pending onCancel={ignore} onConfirm={ignore} />
  </Row>
)
