/*
 * Draws the head of the update screen: a ring with an icon, headline, description, version pills
 * and, when there is something to tell, the transfer card. One share from progressOf() feeds the
 * ring and the card, so the two agree during a transfer. isRunning() decides how an unknown share
 * is drawn and which icon appears. Everything is derived from the state in each render; nothing is
 * kept here.
 */
import type { ReactNode } from 'react';
import { ZvSpinner } from '../../../design/loading.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { InstalledVersionBuilder } from './installed-version-builder.tsx';
import { TransferCard } from './transfer-card.tsx';
import { updateSizeText, versionLabel } from './update-figures.ts';
import styles from './update-hero.module.css';
import type { UpdateScreenState } from './update-screen-state.ts';
import { updateDescription, updateHeadline } from './update-screen-texts.ts';

/** Says at a glance how the update stands. */
export function UpdateHero({ state }: { state: Readonly<UpdateScreenState> }) {
  const { ready, status, candidate, transferring, resumesManual } = state;
  const value = progressOf(state);
  const isBusy = isRunning(state);
  // During work an unknown share leaves the spinner without a value; at rest it becomes 0, so the
  // ring does not suggest that something is going on. A ready file fills it.
  const ring = isBusy ? value : ready ? 1 : (value ?? 0);
  // Bytes of a download that has stopped still count, so its card stays visible while nothing
  // runs.
  const hasPart = !ready && status.downloadedBytes >= 1;
  // The pill with the package's size and the transfer card exclude each other: the card appears as
  // soon as a transfer runs, can be resumed or has left a part.
  return (
    <Card className={styles.hero} data-ready={ready || undefined}>
      <div className={styles.badge}>
        <ZvSpinner
          size={112}
          label={ready ? 'فایل آماده و تأیید شده' : 'وضعیت دریافت به‌روزرسانی'}
          {...(ring !== undefined && { value: ring })}
        />
        <span className={styles.disc}>
          <Icon name={iconOf(state)} size={40} />
        </span>
      </div>
      <h2 className={styles.headline}>{updateHeadline(state)}</h2>
      <p className={styles.description}>{updateDescription(state)}</p>
      {state.isDirect && (
        <div className={styles.pills}>
          <InstalledVersionBuilder
            status={status}
            builder={(installed) => (
              <Pill icon="mobile" isStrong>
                {versionLabel('نسخهٔ نصب‌شده', installed?.versionName, installed?.versionCode)}
              </Pill>
            )}
          />
          <Pill>
            {versionLabel('آخرین نسخهٔ سرور', status.latest?.versionName, status.latest?.versionCode)}
          </Pill>
          {candidate && !transferring && !resumesManual && !hasPart && (
            <Pill>{updateSizeText(candidate.bytes)}</Pill>
          )}
        </div>
      )}
      {(transferring || resumesManual || hasPart) && <TransferCard state={state} value={value} />}
      {ready && (
        <div className={styles.verified}>
          <span>
            <Icon name="check_circle" size={20} />
            دریافت کامل
          </span>
          <span>
            <Icon name="verified_user" size={20} />
            فایل تأیید شد
          </span>
        </div>
      )}
    </Card>
  );
}

function Pill({ icon, isStrong, children }: { icon?: IconName; isStrong?: boolean; children: ReactNode }) {
  return (
    <span className={styles.pill} data-strong={isStrong || undefined}>
      {icon && <Icon name={icon} size={18} />}
      <span>{children}</span>
    </span>
  );
}

function isRunning({ manualActive, checking, status }: Readonly<UpdateScreenState>): boolean {
  // A manual transfer that only waits to be resumed is not running, whereas a check for updates
  // is.
  return manualActive || checking || status.phase === 'verifying' || status.phase === 'downloading';
}

/** How much of the package is here, from 0 to 1, where that says something. */
function progressOf(state: Readonly<UpdateScreenState>): number | undefined {
  const { manualActive, resumesManual, manualProgress, status, ready } = state;
  if (manualActive || resumesManual) {
    // Phases other than the download have no share to tell, and a total below 1 would spoil the
    // division.
    if (manualProgress?.phase !== 'downloading' || manualProgress.total < 1) return undefined;
    // A count beyond the total stays at the end: 2100 of 2000 gives 1, not 1.05.
    return Math.min(1, Math.max(0, manualProgress.progress / manualProgress.total));
  }
  // While the file is verified its bytes no longer tell how far the work is, so the share is left
  // unknown.
  if (status.phase === 'verifying') return undefined;
  if (status.phase === 'downloading') return status.progress;
  // Asked after the phases, so a download that is running shows its own share even if a file is
  // ready.
  if (ready) return 1;
  // With no byte here the share is unknown rather than 0, and the card then shows no percentage.
  return status.downloadedBytes >= 1 ? status.progress : undefined;
}

function iconOf(state: Readonly<UpdateScreenState>): IconName {
  // The order is the priority: a ready file beats running work, and that beats a package merely
  // found. The last line is reached only in the idle phase without a candidate, where ahead is
  // asked before equal.
  if (state.ready) return 'mobile_arrow_down';
  if (isRunning(state)) return 'downloading';
  if (state.candidate || state.status.phase !== 'idle') return 'system_update_alt';
  return state.ahead ? 'rocket_launch' : state.equal ? 'task_alt' : 'info';
}
