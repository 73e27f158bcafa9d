/*
 * Shows the empty state's variants in bordered boxes of fixed size, from a whole page down to a
 * small slot, and the message variant without a box.
 */
import type { ReactNode } from 'react'
import { Button } from '../../../src/buttons/button.tsx'
import { EmptyState } from '../../../src/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '../../../src/icons/semantic-icons.ts'
import { Row } from '../../layout.tsx'

const People = SEMANTIC_ICONS['status.people']

/**
 * The fixed height gives each example a known room, and the width is 760 unless one is given.
 */
const Box = ({ width = 760, height, children }: { width?: number; height: number; children: ReactNode }) => (
  <div className="border border-hairline" style={{ width, height }}>
    {children}
  </div>
)

export const Page = () => (
  <Box height={420}>
    <EmptyState
      variant="action"
      icon={People}
      title="Nobody here yet"
      body="Connect LinkedIn or add someone yourself, and they appear here."
      action={<Button>Add a person</Button>}
    />
  </Box>
)

export const Filtered = () => (
  <Box height={280}>
    <EmptyState variant="search" query="acme" onClear={() => {}} />
  </Box>
)

/**
 * The rooms go down to 120 by 44. The last is as narrow but 130 high, and sets the scope to
 * 'object'.
 */
export const SmallRooms = () => (
  <Row>
    <Box width={360} height={250}>
      <EmptyState variant="pending" status="Loading your people" />
    </Box>
    <Box width={240} height={130}>
      <EmptyState variant="idle" icon={People} title="No notes" />
    </Box>
    <Box width={120} height={44}>
      <EmptyState variant="idle" title="No notes" />
    </Box>
    <Box width={120} height={130}>
      <EmptyState variant="idle" title="Gone" scope="object" />
    </Box>
  </Row>
)

export const Message = () => (
  <EmptyState variant="message" icon={People} message="Only people you share a group with are shown here." />
)
