/*
 * Builds the account tab from small sections, each of which decides for itself or by a flag
 * whether it has something to show. AccountScreen reads the hub, holds the content back for a
 * short while as the stored session is restored, and makes one AccountWays object that the
 * sections use to open pages. The sections read their own capabilities through useHub, so they
 * follow the hub without AccountScreen passing everything down. Tools and the notes at the end
 * need no account.
 */
import { useEffect, useState } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { isFilledObject } from '../../../base/json.ts';
import { StoreCollectionHeader } from '../../../design/collection.tsx';
import { ZvSectionTitle } from '../../../design/layout.tsx';
import type { ThemeMode } from '../../../design/theme/appearance.ts';
import { useAppearance } from '../../../design/theme/appearance-scope.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { MiniAppContactPanel, MiniAppTelegramSignInButton } from '../../mini-app/view/mini-app-controls.tsx';
import { useSettingsCapabilities } from '../../settings/view/settings-capabilities.tsx';
import { BaleOrderPreference } from '../../shop-information/view/bale-order-preference.tsx';
import { useRestoring } from '../../sign-in/view/use-restoring.tsx';
import { useBackgroundUpdates } from '../../updates/view/background-update-scope.tsx';
import { useDistributionPolicy } from '../../updates/view/distribution-scope.tsx';
import { AccountHero, PublicOnly } from './account-hero.tsx';
import styles from './account-screen.module.css';
import { AccountTile, AccountTiles } from './account-tile.tsx';
import { MemberCard } from './member-card.tsx';
import { PhoneCompletion } from './phone-completion.tsx';
import { QuickCards } from './quick-cards.tsx';
import { type AccountWays, useAccountWays } from './use-account-ways.tsx';

/**
 * Keyed by ThemeMode, so a new mode does not compile until it has a text here.
 */
const appearanceNotes: Readonly<Record<ThemeMode, string>> = {
  light: 'ظاهر برنامه روی حالت روشن تنظیم شده است.',
  dark: 'ظاهر برنامه روی حالت تیره تنظیم شده است.',
  system: 'ظاهر برنامه با حالت روشن یا تیره دستگاه هماهنگ می‌شود.',
};

/** Longest wait for the stored session before the page is drawn, in milliseconds. */
const patienceMs = 1000;

/** Account tab: who is signed in, and links to everything that belongs to the account or the application. */
export function AccountScreen() {
  const hub = useAppState();
  const ways = useAccountWays();
  // The network entry appears twice on this page, in the header and under the tools, both under
  // this same capability.
  const { network } = useSettingsCapabilities();
  // hasAccounts tells whether accounts are offered here at all: not in a mini app, nor where
  // private context is not allowed. signedIn tells whether there is an account now. The two are
  // independent, so the sections below must ask for the one they mean.
  const { hasAccounts, signedIn, offline } = useHub(({ auth, offline }) => ({
    hasAccounts: auth.privateContextAllowed && !auth.isMiniApp,
    signedIn: auth.hasAccount,
    offline,
  }));
  const appearance = useAppearance();
  const restoring = useRestoring();
  // Never set back to false: once the page has been drawn late, a further restore does not hide it
  // again.
  const [isLate, setLate] = useState(false);
  // The timer runs only while restoring. If the session is back after 300 ms, the cleanup cancels
  // it and the page appears at once; if it is still missing after 1000 ms, the page is drawn
  // without it.
  useEffect(() => {
    if (!restoring) return;
    const timer = setTimeout(() => setLate(true), patienceMs);
    return () => clearTimeout(timer);
  }, [restoring]);
  // The invitation to sign in waits for the restore even when the page is already drawn late.
  // Otherwise a shopper whose session is still being read would be taken for a guest. An undefined
  // appearance gets the note for 'system'.
  return (
    <div className={styles.page}>
      <StoreCollectionHeader
        title="حساب من"
        actions={
          network && (
            <IconButton icon="wifi" label="اتصال و شبکه" onClick={() => ways.open({ kind: 'network' })} />
          )
        }
      />
      {(!restoring || isLate) && (
        <div className={styles.content}>
          {signedIn && <MemberCard />}
          {hasAccounts && !signedIn && !restoring && <AccountHero onLogin={ways.signIn} />}
          {!hasAccounts && <PublicOnly onBrowse={() => hub.selectTab(StoreTab.products)} />}
          <Notifications ways={ways} />
          <MiniAppTelegramSignInButton auth={hub.auth} />
          <MiniAppContactPanel auth={hub.auth} />
          <PhoneCompletion />
          <MergeFollowUp ways={ways} />
          {hasAccounts && <QuickCards />}
          {hasAccounts && <Purchases ways={ways} signedIn={signedIn} />}
          <OrderMessages />
          {hasAccounts && <SpecialServices ways={ways} />}
          <Tools ways={ways} />
          <p className={styles.note}>{appearanceNotes[appearance?.effectiveMode ?? 'system']}</p>
          {offline && <p className={styles.note}>آفلاین هستید؛ تغییرات پس از اتصال همگام می‌شوند.</p>}
        </div>
      )}
    </div>
  );
}

interface SectionProps {
  /**
   * Created once in AccountScreen and handed down. Sections use openPrivate for pages about the
   * shopper's own data, and open for those that anyone may see.
   */
  readonly ways: AccountWays;
}

function Notifications({ ways }: SectionProps) {
  // Both are needed: an account to notify, and a shop that has the capability.
  const isOffered = useHub((hub) => hub.auth.hasAccount && hub.capability('account_notifications'));
  if (!isOffered) return null;
  return (
    <AccountTiles>
      <AccountTile
        icon="notifications"
        title="اعلان‌های من"
        subtitle="خبرهای تازه درباره سفارش‌ها"
        onTap={() => ways.openPrivate({ kind: 'notifications' })}
      />
    </AccountTiles>
  );
}

/** Every sign-in has its own, which reads the shopper's wish once, and grows then: below all that is in sight. */
function OrderMessages() {
  const { auth } = useAppState();
  // Yields undefined without an account or without private context, and then nothing is drawn.
  const session = useHub(({ auth }) =>
    auth.hasAccount && auth.privateContextAllowed ? auth.sessionIdentity : undefined,
  );
  // The key ties the component to the session. With another session React drops the old instance
  // and its state, so one shopper's preference is not carried over to the next.
  return session === undefined ? null : <BaleOrderPreference key={session} auth={auth} />;
}

/** A merge of accounts that this shopper has begun and not seen the end of. */
function MergeFollowUp({ ways }: SectionProps) {
  // A completed merge needs no follow-up, and a mini app never shows one. Otherwise a recoverable
  // merge is shown to whoever is here, and any other only to its two accounts. For a merge of 7
  // into 9, accounts 7 and 9 see the tile, but 8 sees it only if canRecover is set.
  const isOpen = useHub(({ auth }) => {
    const { pendingMerge: merge, accountId, isMiniApp } = auth;
    if (!merge || merge.status === 'completed' || isMiniApp) return false;
    return merge.canRecover || accountId === merge.sourceUserId || accountId === merge.targetUserId;
  });
  if (!isOpen) return null;
  return (
    <AccountTiles>
      <AccountTile
        icon="merge"
        title="پیگیری ادغام حساب‌ها"
        subtitle="بررسی نتیجه درخواست قبلی"
        onTap={ways.followMerge}
      />
    </AccountTiles>
  );
}

/**
 * Orders and profile are listed for guests too and go through openPrivate. Only the tile for
 * devices and sessions depends on signedIn, as a guest has no sessions to manage.
 */
function Purchases({ ways, signedIn }: SectionProps & { signedIn: boolean }) {
  const hasMessages = useHub((hub) => hub.capability('native_messages'));
  return (
    <>
      <ZvSectionTitle title="خریدها و حساب" />
      {hasMessages && (
        <AccountTiles>
          <AccountTile
            icon="forum"
            title="پیام‌های پشتیبانی"
            subtitle="گفت‌وگوها، پاسخ‌ها و پیگیری‌ها"
            onTap={() => ways.openPrivate({ kind: 'messages' })}
          />
        </AccountTiles>
      )}
      <AccountTiles divided>
        <AccountTile
          icon="receipt_long"
          title="سفارش‌های من"
          subtitle="وضعیت و جزئیات خریدها"
          onTap={() => ways.openPrivate({ kind: 'orders' })}
        />
        <AccountTile
          icon="person"
          title="مشخصات من"
          subtitle="اطلاعات تماس و نشانی"
          onTap={() => ways.openPrivate({ kind: 'profile' })}
        />
        {signedIn && (
          <AccountTile
            icon="devices"
            title="دستگاه‌ها و نشست‌ها"
            subtitle="مدیریت دسترسی به حساب"
            onTap={() => ways.openPrivate({ kind: 'sessions' })}
          />
        )}
      </AccountTiles>
    </>
  );
}

function SpecialServices({ ways }: SectionProps) {
  // Covers the whole section, so the title never stands above an empty list. The first two tiles
  // open the same kind of page and differ only in the form they name.
  const isOffered = useHub((hub) => hub.capability('native_forms'));
  if (!isOffered) return null;
  return (
    <>
      <ZvSectionTitle title="خدمات ویژه" />
      <AccountTiles divided>
        <AccountTile
          icon="developer_board"
          title="ساخت برد PCB"
          subtitle="مشخصات برد، فایل Gerber و پیگیری درخواست"
          onTap={() => ways.openPrivate({ kind: 'requestForm', form: 'pcb' })}
        />
        <AccountTile
          icon="inventory_2"
          title="تأمین قطعات"
          subtitle="لیست قطعات یا فایل BOM و استعلام قیمت"
          onTap={() => ways.openPrivate({ kind: 'requestForm', form: 'foreign' })}
        />
        <AccountTile
          icon="fact_check"
          title="درخواست‌های من"
          subtitle="پیگیری ساخت برد و تأمین قطعه"
          onTap={() => ways.openPrivate({ kind: 'requestHistory' })}
        />
      </AccountTiles>
    </>
  );
}

/**
 * Shown to guests and members alike. The tile for settings is always there, so this section is
 * never empty; the others depend on the platform's capabilities or on the hub's data.
 */
function Tools({ ways }: SectionProps) {
  const { transfers, network } = useSettingsCapabilities();
  // Without business details in the bootstrap data the contact page would have nothing to tell, so
  // its tile is left out.
  const isBusinessKnown = useHub(({ bootstrap }) => isFilledObject(bootstrap.business));
  return (
    <>
      <ZvSectionTitle title="برنامه و ابزارها" />
      <AccountTiles>
        <AccountTile
          icon="settings"
          title="تنظیمات"
          subtitle="ظاهر، دسترسی و ترجیحات برنامه"
          onTap={() => ways.open({ kind: 'settings' })}
        />
        {isBusinessKnown && (
          <AccountTile
            icon="storefront"
            title="درباره و تماس با ما"
            subtitle="اطلاعات فروشگاه و راه‌های ارتباطی"
            onTap={() => ways.open({ kind: 'businessInfo', section: 'contact' })}
          />
        )}
        {transfers && (
          <AccountTile
            icon="download"
            title="دانلودها"
            subtitle="فایل‌ها، پیشرفت و ادامه دانلود"
            onTap={() => ways.open({ kind: 'transfers' })}
          />
        )}
        {network && (
          <AccountTile
            icon="wifi"
            title="اتصال و شبکه"
            subtitle="اتصال مستقیم یا پراکسی"
            onTap={() => ways.open({ kind: 'network' })}
          />
        )}
        <ApplicationUpdate ways={ways} />
      </AccountTiles>
    </>
  );
}

function ApplicationUpdate({ ways }: SectionProps) {
  const { directUpdates } = useDistributionPolicy();
  const manifest = useHub((hub) => hub.directUpdateConfiguration.manifest);
  const updates = useBackgroundUpdates();
  // Three things must come together: a distribution that allows direct updates, a manifest to
  // read, and a controller. The check stands below all the hooks because React needs them to run
  // in the same order on every render.
  if (!directUpdates || manifest === undefined || !updates) return null;
  // The update page gets the very controller that this tile reads its status from, so both speak
  // of the same candidate.
  return (
    <AccountTile
      icon="system_update_alt"
      title="به‌روزرسانی برنامه"
      subtitle={updates.status.candidate ? 'نسخه جدید آماده دریافت است' : 'بررسی نسخه جدید'}
      onTap={() => ways.open({ kind: 'update', manifestUri: manifest, controller: updates })}
    />
  );
}
