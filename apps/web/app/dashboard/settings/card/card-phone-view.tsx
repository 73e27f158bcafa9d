import {
  CARD_PHONE_CHANNELS,
  cardPhoneSchema,
  type CardPhoneChannel,
  type OwnerCard,
} from '@zenqo/contracts/owner-card.ts'
import { ActionPill } from '@zenqo/ui/buttons/action-pill.tsx'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { useId, useState, type FormEvent } from 'react'
import { CountryPicker } from '../../../sign-in/phone-number/country-picker.tsx'
import {
  exampleFor,
  nationalInput,
  readPhoneField,
  splitInternational,
} from '../../../sign-in/phone-number/phone-number.ts'
import { usePhoneCountry } from '../../../sign-in/phone-number/use-phone-number.ts'
import { SettingsCard, SettingsRow } from '../../pieces/settings-rows.tsx'
import { InlineInput } from '../parts/inline-input.tsx'
import { ErrorLine } from '../parts/notices.tsx'
import { Chevron } from '../parts/rows.tsx'
import { CardBack, CardHeading, OfflineLine } from './card-parts.tsx'

const CHANNEL_LABEL: Record<CardPhoneChannel, string> = { whatsapp: 'WhatsApp', text: 'Text', call: 'Call' }
const COPY = {
  title: 'Your phone',
  lede: 'Your number, and how you like to be reached.',
  country: 'Country',
  number: 'Phone number',
  channels: 'Reach me on',
  invalid: 'Check the country and the number.',
  keep: 'Keep this number',
}

type CardPhone = Pick<OwnerCard, 'phone' | 'phoneChannels'>

export interface CardPhoneViewProps {
  initial: CardPhone
  online: boolean
  onKeep(change: CardPhone): void
  onBack(): void
}

export function CardPhoneView({ initial, online, onKeep, onBack }: CardPhoneViewProps) {
  const saved = splitInternational(initial.phone ?? '', 'US')
  const { country, detected, choose } = usePhoneCountry(saved?.country)
  const [national, setNational] = useState(saved?.national ?? nationalInput(initial.phone ?? ''))
  const [channels, setChannels] = useState(initial.phoneChannels)
  const [isInvalid, setInvalid] = useState(false)
  const fieldId = useId()

  function changeNumber(text: string) {
    const next = readPhoneField(text, country)
    choose(next.country)
    setNational(next.national)
    setInvalid(false)
  }

  const toggleChannel = (toggled: CardPhoneChannel) =>
    setChannels(CARD_PHONE_CHANNELS.filter(channel => channels.includes(channel) !== (channel === toggled)))

  function keep(event: FormEvent) {
    event.preventDefault()
    const number = national.trim() === '' ? null : readPhoneField(national, country).phone
    const phone = cardPhoneSchema.nullable().safeParse(number)
    if (phone.success) onKeep({ phone: phone.data, phoneChannels: channels })
    else setInvalid(true)
  }

  return (
    <form className="flex flex-col gap-4" onSubmit={keep}>
      <CardBack onBack={onBack} />
      <CardHeading title={COPY.title} lede={COPY.lede} />
      <SettingsCard>
        <SettingsRow label={COPY.country}>
          <CountryPicker
            plain
            value={country}
            detected={detected}
            onChange={choose}
            className="type-row-dense relative flex items-center gap-2 [&>button]:after:absolute [&>button]:after:inset-0"
          >
            <Chevron />
          </CountryPicker>
        </SettingsRow>
        <SettingsRow label={COPY.number} htmlFor={fieldId}>
          <InlineInput
            autoFocus
            id={fieldId}
            type="tel"
            autoComplete="tel"
            className="w-40"
            placeholder={exampleFor(country)}
            value={national}
            onChange={event => changeNumber(event.target.value)}
          />
        </SettingsRow>
      </SettingsCard>
      <SettingsCard>
        <SettingsRow label={COPY.channels}>
          {CARD_PHONE_CHANNELS.map(channel => (
            <ActionPill
              key={channel}
              className="h-7 px-2.5"
              selected={channels.includes(channel)}
              onClick={() => toggleChannel(channel)}
            >
              {CHANNEL_LABEL[channel]}
            </ActionPill>
          ))}
        </SettingsRow>
      </SettingsCard>
      {isInvalid && <ErrorLine>{COPY.invalid}</ErrorLine>}
      {!online && <OfflineLine />}
      <Button type="submit" className="self-end" disabled={!online}>
        {COPY.keep}
      </Button>
    </form>
  )
}
