import { cn } from '@zenqo/ui/styles/class-names.ts'
import { QrCode } from '../qr-code/qr-code.tsx'

const NAME = 'Code to scan with your iPhone'

export const ScanTile = ({ smsUrl, className }: { smsUrl: string; className?: string }) => (
  <div role="img" aria-label={NAME} className={cn('size-[184px] rounded-xl bg-white p-4', className)}>
    <QrCode data={smsUrl} />
  </div>
)
