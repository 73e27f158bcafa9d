/*
 * Shows a recipient with a name and one with only an address, in a column too narrow for the long
 * address.
 */
import { RecipientOptionContent } from '../../../src/people/recipient-option-content.tsx'
import { Stack } from '../../layout.tsx'

export const NamedAndUnnamed = () => (
  <div className="max-w-60">
    <Stack>
      <RecipientOptionContent name="Ada Lovelace" email="ada@analytical.example" photoUrl={null} />
      <RecipientOptionContent
        name={null}
        email="the.very.long.address.of.a.society@analytical.example"
        photoUrl={null}
      />
    </Stack>
  </div>
)
