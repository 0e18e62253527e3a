import { type ReactNode, useLayoutEffect, useState } from 'react';
import type { DecodedPicture } from '../../data/images/decoded-picture.ts';
import type { Category } from '../../domain/category.ts';
import { Icon } from '../../toolkit/controls/icon.tsx';
import { ImageLayer } from '../photos/loading/image-layer.ts';
import { usePhotoServices } from '../photos/photo-scope.tsx';
import { PictureCanvas } from '../photos/picture-canvas.tsx';
import styles from './category-art.module.css';
import { categoryArtSource } from './category-art-source.ts';

const mostPixels = 512;
/**
 * Maps each path to the address of its file. `no-inline` keeps the pictures as separate files
 * instead of data inside the script.
 */
const files = import.meta.glob<string>('./art/*.webp', {
  eager: true,
  import: 'default',
  query: '?url&no-inline',
});

/** What the box of a category shows: the application's own picture, or the shop's when it has another. */
export function CategoryPicture({ category, size }: { category: Category; size: number }) {
  const { isCarried, url } = categoryArtSource(category);
  const standIn = isCarried ? <CarriedArt key={category.id} id={category.id} /> : <NoArt />;
  // The key gives each address a fresh component, so a picture of the previous one can't linger in
  // its state.
  return url === undefined ? standIn : <ShopArt key={url} url={url} size={size} standIn={standIn} />;
}

function NoArt() {
  return <Icon name="outlined/category" className={styles.icon} />;
}

function CarriedArt({ id }: { id: number }) {
  const [isBroken, setBroken] = useState(false);
  const file = files[`./art/${id}.webp`];
  if (file === undefined || isBroken) return <NoArt />;
  return <img className={styles.picture} src={file} alt="" onError={() => setBroken(true)} />;
}

/** `standIn` shows until the picture is there, and for good when it does not come. */
function ShopArt({ url, size, standIn }: { url: string; size: number; standIn: ReactNode }) {
  const { images } = usePhotoServices();
  const [picture, setPicture] = useState<DecodedPicture>();
  // Device pixels, kept from 1 to 512: 60 points at a ratio of 2.625 make 157.5, so 158, while 300
  // at 2 would make 600 and gets 512.
  const pixels = Math.min(mostPixels, Math.max(1, Math.ceil(size * devicePixelRatio)));
  useLayoutEffect(() => {
    const show = () => {
      if (layer.take()) setPicture(layer.picture);
    };
    const layer = new ImageLayer(images, url, pixels, show);
    if (layer.start()) show();
    return () => layer.stop();
  }, [images, url, pixels]);
  return picture ? <PictureCanvas picture={picture} fit="contain" isTransparent /> : standIn;
}
