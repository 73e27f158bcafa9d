/*
 * Prints one sample per key of typeRoles, styled by the class "type-" plus that key.
 */
import { typeRoles } from '../../../src/styles/type-roles.ts'
import { Stack } from '../../layout.tsx'

export const Roles = () => (
  <Stack>
    {Object.keys(typeRoles).map(role => (
      <p key={role} className={`type-${role}`}>
        {role} 0123 Ada Lovelace
      </p>
    ))}
  </Stack>
)
