/*
 * Gives the Persian words under which photo roles, backgrounds and priorities are shown to the
 * shop's own people.
 */
import type { AdminPhoto, PhotoRole } from '../photo-candidate.ts';
import type { PhotoPriority } from '../photo-records.ts';

export const roleNames: Readonly<Record<PhotoRole, string>> = { gallery: 'گالری', card: 'کارت کالا' };

export const backgroundNames: Readonly<Record<AdminPhoto['background'], string>> = {
  white: 'سفید',
  grid: 'مدرج',
  unknown: 'نامشخص',
};

const priorityNames = { normal: 'عادی', high: 'مهم', urgent: 'فوری' } as const;

export function priorityName(priority: PhotoPriority): string {
  // undefined is answered first, since priorityNames has no entry for it; 'high' gives 'مهم'.
  return priority === undefined ? 'تعیین نشده' : priorityNames[priority];
}
