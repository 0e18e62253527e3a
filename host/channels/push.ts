/*
 * Answers two channels out of one store, the kept state of the phone's notifications. One channel
 * takes the application's orders about bindings, stories and releases, the other plays the
 * messaging client with its registration, topics and permission. They meet in the list of followed
 * topics: following on the second channel decides on the first whether a switched-off subject
 * still has to be retired. Such a retirement stays marked until the page reports it done.
 */
import { textForm } from '../../app/base/json.ts';
import type { Unread } from '../../app/platform/phone-methods.ts';
import type { Host } from '../host.ts';
import { askPage } from '../host-channels.ts';
import { topics } from '../phone-notifications.ts';

const client = 'zelvora/push-client';

/** Push messages as a phone has them: the push client, and what the phone itself shows and keeps. */
export function push({ channels, notifications }: Host) {
  // Both flags must be set: requested without discovery leaves the stories inactive.
  const isActive = () => notifications.kept.stories.requested && notifications.kept.stories.discovery;
  const bindingOf = (argument: Unread<{ binding_id: string }>) => textForm(argument?.binding_id);

  const notices = channels.answer('zelvora/push', {
    initializeGate: () => ({ contract: 1, available: notifications.available }),
    bind: (argument) => {
      notifications.bind(bindingOf(argument), Number(argument?.expires_at));
      return null;
    },
    clearBinding: () => {
      notifications.clearBinding();
      return null;
    },
    // Opened orders are asked for under the binding held at this moment, not under one that the
    // page names.
    takeOpened: () => notifications.takeOpenedOrder(notifications.kept.binding?.id ?? ''),
    claimForeground: (argument) => notifications.claim(bindingOf(argument), textForm(argument?.event_id)),
    setUnread: (argument) => {
      notifications.setUnread(argument);
      return null;
    },
    activeOrderHint: (argument) => notifications.orderHint(bindingOf(argument)),

    storyStatus: () => {
      const { requested, retiring } = notifications.kept.stories;
      const { available, kept } = notifications;
      return {
        topic: topics.stories,
        available,
        requested,
        active: isActive(),
        retiring,
        // Open from the start; only a shopper's no closes it.
        channel_enabled: kept.permission !== 3,
      };
    },
    storyConfigure: (argument) => {
      const { requested, discovery } = argument ?? {};
      const { stories, topics: followed } = notifications.kept;
      // Spreading false adds nothing, so a field that is missing or no boolean keeps its stored
      // value. With both stored as true, an argument of { discovery: false } gives requested true
      // and discovery false.
      const next = {
        ...stories,
        ...(typeof requested === 'boolean' && { requested }),
        ...(typeof discovery === 'boolean' && { discovery }),
      };
      // Retiring is due only if the stories are now off and their topic is still followed. Someone
      // who never followed it has nothing to leave, so the mark stays false.
      const retiring = !(next.requested && next.discovery) && followed.includes(topics.stories);
      notifications.keep({ stories: { ...next, retiring } });
      return true;
    },
    // Takes away only the mark. The topic itself leaves the list through the messaging client's
    // unsubscribe.
    storyRetired: () => {
      notifications.keep({ stories: { ...notifications.kept.stories, retiring: false } });
      return true;
    },
    takeStoryOpened: () => notifications.takeOpenedStory(),
    // Opening the settings counts as allowing at once: a permission of 3, with which storyStatus
    // reports the channel as closed, becomes 1.
    storySettings: () => {
      notifications.keep({ permission: 1 });
      return true;
    },

    releaseStatus: () => {
      // A receivedAt of 0 stands for no release received, and then both last_version and
      // received_at are left out of the answer.
      const { requested, retiring, lastVersion, receivedAt } = notifications.kept.releases;
      return {
        topic: topics.releases,
        available: notifications.available,
        requested,
        retiring,
        ...(receivedAt > 0 && { last_version: lastVersion, received_at: receivedAt }),
      };
    },
    // Only a literal true is a yes. Either answer sets version and time back to 0, so
    // releaseStatus leaves them out again.
    releaseConsent: (argument) => {
      const requested = argument?.enabled === true;
      const retiring = !requested && notifications.kept.topics.includes(topics.releases);
      notifications.keep({ releases: { requested, retiring, lastVersion: 0, receivedAt: 0 } });
      return true;
    },
    releaseRetired: () => {
      notifications.keep({ releases: { ...notifications.kept.releases, retiring: false } });
      return true;
    },
  });

  // Taking the topic out before adding it keeps it in the list once, however often it is followed:
  // with [a, b], following a gives [b, a], and leaving a gives [b].
  const follow = (argument: Unread<{ topic: string }>, isFollowed: boolean) => {
    const topic = textForm(argument?.topic);
    const others = notifications.kept.topics.filter((other) => other !== topic);
    notifications.keep({ topics: isFollowed ? [...others, topic] : others });
    return null;
  };
  const settings = () => ({ authorizationStatus: notifications.kept.permission });
  const messages = channels.answer(client, {
    'Messaging#register': (_, page) => {
      // The id is read now but sent from a timer, so the page has its null answer on the way
      // before onRegistered is asked. A page that cannot take the id is ignored.
      notifications.keep({ registered: true });
      const { installationId: id } = notifications.kept;
      // The id comes by itself, after the answer.
      setTimeout(() => askPage(page, client, 'Messaging#onRegistered', id).catch(() => null));
      return null;
    },
    'Messaging#unregister': () => {
      // The topics go together with the registration, so a later no to stories or releases finds
      // nothing to retire.
      notifications.keep({ registered: false, topics: [] });
      return null;
    },
    'Messaging#subscribeToTopic': (argument) => follow(argument, true),
    'Messaging#unsubscribeFromTopic': (argument) => follow(argument, false),
    'Messaging#setAutoInitEnabled': () => ({ isAutoInitEnabled: false }),
    'Messaging#requestPermission': () => {
      // The shopper says yes, unless the developer has said no for her.
      if (notifications.kept.permission === -1) notifications.keep({ permission: 1 });
      // Read after the possible change above, so a first request already answers 1, while a stored
      // refusal comes back unchanged.
      return settings();
    },
    'Messaging#getNotificationSettings': settings,
  });
  return [...notices, ...messages];
}
