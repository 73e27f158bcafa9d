import type { OwnerCard } from '@zenqo/contracts/owner-card.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Switch } from '@zenqo/ui/forms/switch.tsx'
import { useId, useState } from 'react'
import { useSearchParams } from '../../navigation/router.ts'
import { SettingsCard, SettingsRow } from '../../pieces/settings-rows.tsx'
import { InlineInput } from '../parts/inline-input.tsx'
import { ErrorLine, Note, StatusLine } from '../parts/notices.tsx'
import { ButtonRow, Icon, RowValue } from '../parts/rows.tsx'
import { copyText } from '../store/copy-text.ts'
import { cardLink, cardUrl, displayPhone } from './card-format.ts'
import { CardHeading, OfflineLine } from './card-parts.tsx'
import type { OwnerCardState, OwnerCardStore } from './owner-card.ts'
import type { CardFields, FieldKey } from './use-card-fields.ts'

const FIELD_MAX_LENGTH = 255
const FIELDS = {
  name: { label: 'Name', autoComplete: 'name' },
  city: { label: 'City', autoComplete: 'address-level2' },
}

const COPY = {
  loadingDetails: 'Loading your personal details…',
  linkedIn: 'LinkedIn',
  always: 'Always',
  email: 'Email',
  shareEmail: 'Share email',
  phone: 'Phone',
  edit: 'Edit',
  sharePhone: 'Share phone',
  username: 'Username',
  link: 'Your link',
  copy: 'Copy',
  copyLink: 'Copy public link',
  copied: 'Link copied',
  copyFailed: 'Copy is unavailable. Select and copy your saved link.',
  open: 'Open',
  publish: 'Publish your card',
  needsUsername: 'Save a username before publishing.',
  loadLatest: 'Load latest card',
  footer: 'Changes save as you make them. Your Wallet pass is managed from In person in the app.',
}

export interface CardViewProps extends OwnerCardState {
  card: OwnerCard
  store: OwnerCardStore
  fields: CardFields
  online: boolean
  locked: boolean
  onOpenView(view: 'username' | 'phone'): void
}

export function CardView({ card, changes, error, stale, store, fields, online, locked, onOpenView }: CardViewProps) {
  const shown = { ...card, ...changes }
  const problem = error ?? fields.error
  const needsReload = stale || fields.stale || (fields.values === null && fields.error !== null)

  const toggle = (key: 'discloseEmail' | 'disclosePhone' | 'published', label: string, requirement: string | null) => (
    <Switch
      aria-label={label}
      checked={shown[key]}
      disabled={locked || !requirement}
      onCheckedChange={on => void store.saveCard({ [key]: on })}
    />
  )
  function loadLatest() {
    fields.reload()
    void store.load()
  }

  return (
    <>
      <CardHeading />
      <SettingsCard>
        {fields.values ? (
          <>
            <FieldRow field="name" value={fields.values.name} fields={fields} />
            <FieldRow field="city" value={fields.values.city} fields={fields} />
          </>
        ) : (
          <SettingsRow label={FIELDS.name.label}>
            {!fields.error && <StatusLine>{COPY.loadingDetails}</StatusLine>}
          </SettingsRow>
        )}
        <SettingsRow label={COPY.linkedIn}>
          <RowValue>{COPY.always}</RowValue>
        </SettingsRow>
      </SettingsCard>
      <SettingsCard>
        <SettingsRow label={COPY.email} description={shown.email}>
          {toggle('discloseEmail', COPY.shareEmail, shown.email)}
        </SettingsRow>
        <SettingsRow label={COPY.phone} description={displayPhone(shown.phone)}>
          <Button variant="neutral" size="sm" disabled={locked} onClick={() => onOpenView('phone')}>
            {COPY.edit}
          </Button>
          {toggle('disclosePhone', COPY.sharePhone, shown.phone)}
        </SettingsRow>
      </SettingsCard>
      <SettingsCard>
        <ButtonRow label={COPY.username} onClick={() => onOpenView('username')}>
          {shown.handle && <RowValue>@{shown.handle}</RowValue>}
        </ButtonRow>
        {card.handle && <PublicLinkRow key={card.handle} card={card} onError={store.setError} />}
        <SettingsRow label={COPY.publish} description={!card.handle && COPY.needsUsername}>
          {toggle('published', COPY.publish, card.handle)}
        </SettingsRow>
      </SettingsCard>
      {!online && <OfflineLine />}
      {(problem || needsReload) && (
        <ErrorLine retryLabel={COPY.loadLatest} onRetry={needsReload ? loadLatest : undefined}>
          {problem}
        </ErrorLine>
      )}
      <Note>{COPY.footer}</Note>
    </>
  )
}

function FieldRow({ field, value, fields }: { field: FieldKey; value: string; fields: CardFields }) {
  const id = useId()
  const requested = useSearchParams().get('field')
  return (
    <SettingsRow label={FIELDS[field].label} htmlFor={id}>
      <InlineInput
        id={id}
        value={value}
        isSaved={fields.isSaved(field)}
        autoFocus={field === 'city' && requested === 'city'}
        autoComplete={FIELDS[field].autoComplete}
        maxLength={FIELD_MAX_LENGTH}
        disabled={fields.stale}
        onChange={event => fields.setField(field, event.target.value)}
        onBlur={() => void fields.saveField(field)}
        onKeyDown={event => event.key === 'Enter' && !event.nativeEvent.isComposing && event.currentTarget.blur()}
      />
    </SettingsRow>
  )
}

function PublicLinkRow({ card: { handle, published }, onError }: { card: OwnerCard; onError(message: string): void }) {
  const [isCopied, setCopied] = useState(false)
  async function copy() {
    if (await copyText(cardUrl(handle))) setCopied(true)
    else onError(COPY.copyFailed)
  }
  return (
    <SettingsRow label={COPY.link} description={<span className="block truncate select-text">{cardLink(handle)}</span>}>
      <Button variant="neutral" size="sm" aria-label={isCopied ? COPY.copied : COPY.copyLink} onClick={copy}>
        {isCopied && <Icon name="status.selection" className="size-3.5" />}
        {COPY.copy}
      </Button>
      {published && (
        <Button asChild variant="neutral" size="sm">
          <a href={cardUrl(handle)} target="_blank" rel="noreferrer">
            {COPY.open}
            <Icon name="action.external" className="size-3.5" />
          </a>
        </Button>
      )}
    </SettingsRow>
  )
}
