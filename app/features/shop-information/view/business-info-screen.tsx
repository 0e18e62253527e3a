/*
 * Shows two pages, one with the shop's contact entries and one with its text about itself, below a
 * bar of tabs. A single pager position is the state they share: the tabs move it, the pager draws
 * from it, and the page nearest to it decides both the marked tab and the path given to the PWA
 * navigation. Both pages read the business details from the hub by themselves instead of being
 * handed them. A tap on a contact card ends in the clipboard or in another application, and an
 * opening that fails is told in a toast.
 */
import { useEffect, useState } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { objectMap } from '../../../base/json.ts';
import { plainText } from '../../../base/plain-text.ts';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { ZvLogo } from '../../../design/logo.tsx';
import { copyObjectText } from '../../../design/objects/copy-object-text.ts';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import type { ViewContext } from '../../../design/view-context.ts';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Tabs } from '../../../toolkit/controls/tabs.tsx';
import { Pager } from '../../../toolkit/lists/pager.tsx';
import { PagerPosition } from '../../../toolkit/lists/pager-position.ts';
import { useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { PwaNavigation } from '../../mini-app/view/pwa-navigation.ts';
import { mayLaunch, type ShopContact, shopContacts } from '../shop-contacts.ts';
import styles from './business-info-screen.module.css';
import { ContactCard, type ContactCardProps } from './contact-card.tsx';

/**
 * The values double as page indices of the pager: `animateToPage` gets them as they are. Index 0
 * shows `Contact` and every other index `About`, so a third tab would need a branch of its own in
 * `page`.
 */
const tabs = [
  { value: 0, label: 'تماس با ما' },
  { value: 1, label: 'درباره ما' },
];

/** How to reach the shop, and what it says of itself. */
export function BusinessInfoScreen({ initialTab }: { initialTab: string }) {
  // The state initializer runs once, so the position outlasts later renders and a changed
  // `initialTab` no longer moves it. The text 'about' starts at page 1, anything else at page 0.
  const [position] = useState(() => new PagerPosition(initialTab === 'about' ? 1 : 0));
  const shown = useListenable(position, ({ nearest }) => nearest);
  const hub = useAppState();
  const { route } = useRoute();
  // Runs after the first render too, not only after a change of page. Without a route or a PWA
  // navigation it does nothing.
  useEffect(() => {
    if (route) PwaNavigation.of(hub)?.replacePage(route, shown === 1 ? '/about-us/' : '/our-contacts/');
  }, [hub, route, shown]);
  return (
    <div className={styles.page}>
      <AppBar
        title="زلورا"
        bottom={
          <Tabs
            label="اطلاعات فروشگاه"
            tabs={tabs}
            value={shown}
            onChange={(index) => void position.animateToPage(index)}
          />
        }
      />
      <Pager
        className={styles.pages ?? ''}
        count={tabs.length}
        position={position}
        page={(index) => (
          // biome-ignore lint/a11y/noNoninteractiveTabindex: keys scroll it, and nothing else in it may take them
          <div role="tabpanel" tabIndex={0} aria-label={tabs[index]?.label} className={styles.panel}>
            <ZvReadableColumn maxWidth={840}>
              <div className={styles.content}>{index === 0 ? <Contact /> : <About />}</div>
            </ZvReadableColumn>
          </div>
        )}
      />
    </div>
  );
}

function Contact() {
  const hub = useAppState();
  const context = useViewContext();
  // An object without keys means that no details are known: the notice with its retry then stands
  // above the heading, and the list below still runs over what `shopContacts` makes of it.
  const business = objectMap(useHub(({ bootstrap }) => bootstrap.business));
  const copy = (text: string) => {
    hub.feedback();
    void copyObjectText(context, text, 'کپی شد');
  };
  // An address that `mayLaunch` turns down ends here in silence, before the feedback and without a
  // toast.
  const launch = (address: string) => {
    if (!mayLaunch(address)) return;
    hub.feedback();
    void openOutside(context, address);
  };
  return (
    <>
      <Logo />
      {Object.keys(business).length === 0 && <NothingKnown />}
      <h2 className={styles.title}>راه‌های ارتباطی</h2>
      {shopContacts(business).map(({ kind, title, value, uri }, place) => (
        <ContactCard
          // biome-ignore lint/suspicious/noArrayIndexKey: the shop may give one number twice
          key={place}
          {...looks[kind]}
          title={title}
          value={value}
          feedback={hub.feedback}
          onCopy={() => copy(value)}
          onOpen={uri === undefined ? undefined : () => launch(uri)}
        />
      ))}
    </>
  );
}

/**
 * The record must cover each contact kind, so a new kind doesn't compile until it has an entry.
 * `hours` names no `openLabel`, for which the card falls back to an empty text.
 */
const looks: Readonly<
  Record<ShopContact['kind'], Pick<ContactCardProps, 'icon' | 'openLabel' | 'leftToRight' | 'emphasized'>>
> = {
  address: { icon: 'location_on', openLabel: 'نمایش روی نقشه' },
  phone: { icon: 'call', openLabel: 'تماس', leftToRight: true, emphasized: true },
  email: { icon: 'mail', openLabel: 'ارسال ایمیل', leftToRight: true },
  hours: { icon: 'schedule' },
};

function About() {
  // Emptiness is judged after `plainText`, so details whose text comes out empty there lead to the
  // same notice as missing ones.
  const about = plainText(objectMap(useHub(({ bootstrap }) => bootstrap.business)).about);
  return (
    <>
      <Logo />
      <h2 className={styles.title}>درباره زلورا</h2>
      {about === '' ? <NothingKnown /> : <p className={styles.about}>{zvSentence(about)}</p>}
    </>
  );
}

function Logo() {
  return (
    <div className={styles.logo}>
      <ZvLogo width={180} />
    </div>
  );
}

function NothingKnown() {
  const hub = useAppState();
  return (
    <ZvEmpty
      icon="storefront"
      title="اطلاعات فروشگاه دریافت نشد"
      actionLabel="تلاش دوباره"
      onAction={() => void hub.refreshHome()}
    />
  );
}

/**
 * Three things count as a failure: a context without a device, where the optional chain gives
 * undefined, a rejected call, which becomes false, and an answer of false. Catching the rejection
 * matters because `launch` drops this promise and nobody else would handle it.
 */
async function openOutside(context: ViewContext, address: string): Promise<void> {
  const hasOpened = await context.device?.openExternally(address).catch(() => false);
  if (!hasOpened) ZvToast.show(context, 'برنامه مناسب برای این کار در دسترس نیست.', { kind: 'warning' });
}
