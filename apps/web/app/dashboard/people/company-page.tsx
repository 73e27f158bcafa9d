import { useRecordId } from '../navigation/record-page.ts'
import { CompanyDetailSurface } from './company/company-detail-surface.tsx'

export default function CompanyPage() {
  const id = useRecordId().toLowerCase()
  return <CompanyDetailSurface key={id} companyId={id} />
}
